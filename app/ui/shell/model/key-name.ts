export type KeyPress = {
  readonly key: string;
  readonly metaKey: boolean;
  readonly ctrlKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
};

/** `Ctrl+Shift+P`, `Space`, `ArrowRight`. Empty for a modifier alone. */
export function shortcutKeyName({ key, metaKey, ctrlKey, altKey, shiftKey }: KeyPress): string {
  if (['Alt', 'Control', 'Meta', 'Shift'].includes(key)) return '';
  const held = [metaKey && 'Cmd', ctrlKey && 'Ctrl', altKey && 'Alt', shiftKey && 'Shift'].filter(Boolean);
  const name = key === ' ' ? 'Space' : key.length === 1 ? key.toUpperCase() : key;
  return [...held, name].join('+');
}
