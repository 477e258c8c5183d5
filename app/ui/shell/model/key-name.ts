export type KeyPress = {
  readonly key: string;
  readonly metaKey: boolean;
  readonly ctrlKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
};

/**
 * The key as a shortcut knows it. A layout with Latin letters is taken by its letters, wherever they lie; one with
 * another script has no B and no Z, so there the key's place counts.
 */
export function latinKey({ key, code }: { readonly key: string; readonly code: string }): string {
  const letter = /^Key([A-Z])$/.exec(code)?.[1];
  const otherScript = /[\p{L}\p{M}]/u.test(key) && !/\p{Script=Latin}/u.test(key);
  return letter && otherScript ? letter : key;
}

/** `Ctrl+Shift+P`, `Space`, `ArrowRight`. Empty for a modifier alone. */
export function shortcutKeyName({ key, metaKey, ctrlKey, altKey, shiftKey }: KeyPress): string {
  if (['Alt', 'Control', 'Meta', 'Shift'].includes(key)) return '';
  const held = [metaKey && 'Cmd', ctrlKey && 'Ctrl', altKey && 'Alt', shiftKey && 'Shift'].filter(Boolean);
  const name = key === ' ' ? 'Space' : key.length === 1 ? key.toUpperCase() : key;
  return [...held, name].join('+');
}
