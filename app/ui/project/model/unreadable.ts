/** Tells which values of a file, a snapshot or a template didn't come back whole; nothing when all did. */
export function unreadableWarning(names: readonly string[]): readonly string[] {
  const words = names.map((name) => name.replace(/[A-Z]/g, (capital) => ` ${capital.toLowerCase()}`));
  return words.length > 0 ? [`Some saved data could not be read and was left out: ${words.join(', ')}`] : [];
}
