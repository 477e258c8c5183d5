import { type KeyPress, latinKey, shortcutKeyName } from '../../shell/model/key-name.ts';
import { type CommandId, singleCommandLabel } from './commands.ts';

/** A key runs a command, whose label it bears unless it has its own, or does something that only a key does. */
type KeyRow = { readonly label: string } | { readonly command: CommandId<'button'>; readonly label?: string };

/** Every key that works from the start, by the name of its press, in the order in which the operator is told of them. */
const keys = {
  Space: { label: 'Play / pause composition' },
  J: { label: 'Rewind playhead' },
  L: { label: 'Forward playhead' },
  Home: { label: 'Playhead to start' },
  End: { label: 'Playhead to end' },
  Enter: { command: 'take-live' },
  ArrowRight: { label: 'Next preview verse / lyric lines' },
  ArrowLeft: { label: 'Previous preview verse / lyric lines' },
  ArrowDown: { command: 'next-cue' },
  ArrowUp: { command: 'previous-cue' },
  PageDown: { command: 'next-lines' },
  PageUp: { command: 'previous-lines' },
  'Shift+1': { label: 'Jump to Verse 1' },
  'Shift+2': { label: 'Jump to Verse 2' },
  'Shift+Option+1': { label: 'Jump to Chorus 1' },
  'Shift+Option+2': { label: 'Jump to Chorus 2' },
  B: { command: 'blackout' },
  C: { command: 'clear-graphics' },
  S: { command: 'stream-clean', label: 'Toggle clean stream' },
} as const satisfies Readonly<Record<string, KeyRow>>;

type KeyName = keyof typeof keys;

/** The keys that run no command. Those with Shift are examples: song sections read theirs themselves. */
export type OwnKey = {
  [Name in KeyName]: (typeof keys)[Name] extends { readonly command: string } ? never : Name;
}[Exclude<KeyName, `Shift+${string}`>];

export type DefaultKey = {
  readonly name: string;
  /** As it stands on the keyboard. */
  readonly key: string;
  readonly label: string;
  readonly command?: CommandId<'button'>;
};

export const defaultKeyShortcuts: readonly DefaultKey[] = Object.entries<KeyRow>(keys).map(([name, row]) => {
  const key = name.replace(/(?<=[a-z])(?=[A-Z])/, ' ');
  return 'command' in row
    ? { name, key, label: row.label ?? singleCommandLabel(row.command), command: row.command }
    : { name, key, label: row.label };
});

const arrows: Readonly<Record<string, string>> = { ArrowUp: '↑', ArrowDown: '↓' };

/** The key of a command, as the hover text of its button tells it. */
export function keySign(command: CommandId): string {
  const shortcut = defaultKeyShortcuts.find((one) => one.command === command);
  return shortcut ? (arrows[shortcut.name] ?? shortcut.key) : '';
}

/** The name under which a press is a default key, on every layout. */
export function defaultKeyName(press: KeyPress & { readonly code: string }): string {
  const { metaKey, ctrlKey, altKey, shiftKey } = press;
  return shortcutKeyName({ metaKey, ctrlKey, altKey, shiftKey, key: latinKey(press) });
}
