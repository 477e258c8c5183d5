import { type KeyPress, latinKey, shortcutKeyName } from '../../shell/model/key-name.ts';

/** What the operator is told of the keys that work from the start. */
export const defaultKeyShortcuts: readonly { readonly key: string; readonly label: string }[] = [
  { key: 'Space', label: 'Play / pause composition' },
  { key: 'J', label: 'Rewind playhead' },
  { key: 'L', label: 'Forward playhead' },
  { key: 'Home', label: 'Playhead to start' },
  { key: 'End', label: 'Playhead to end' },
  { key: 'Enter', label: 'Take selected cue live' },
  { key: 'Arrow Right', label: 'Next preview verse / lyric lines' },
  { key: 'Arrow Left', label: 'Previous preview verse / lyric lines' },
  { key: 'Arrow Down', label: 'Next cue' },
  { key: 'Arrow Up', label: 'Previous cue' },
  { key: 'Page Down', label: 'Next lyric lines' },
  { key: 'Page Up', label: 'Previous lyric lines' },
  { key: 'Shift+1', label: 'Jump to Verse 1' },
  { key: 'Shift+2', label: 'Jump to Verse 2' },
  { key: 'Shift+Option+1', label: 'Jump to Chorus 1' },
  { key: 'Shift+Option+2', label: 'Jump to Chorus 2' },
  { key: 'B', label: 'Fade to black' },
  { key: 'C', label: 'Clear graphics' },
  { key: 'S', label: 'Toggle clean stream' },
];

/** The name under which a press is a default key, on every layout. */
export function defaultKeyName(press: KeyPress & { readonly code: string }): string {
  const { metaKey, ctrlKey, altKey, shiftKey } = press;
  return shortcutKeyName({ metaKey, ctrlKey, altKey, shiftKey, key: latinKey(press) });
}
