import type { CueType } from '../../queue/model/cue.ts';
import type { TextFont, TextFormat } from '../model/text-format.ts';

/** Shipped faces stand in wherever a computer lacks the wanted one, so that no choice ends in a face of chance. */
const fontStacks: Readonly<Record<TextFont, string>> = {
  Condensed: '"Arial Narrow", "Inter Variable", sans-serif',
  Display: 'Georgia, "Inter Variable", serif',
  Inter: '"Inter Variable", Arial, sans-serif',
  Mono: 'ui-monospace, "DejaVu Sans Mono", Consolas, monospace',
  Serif: 'Georgia, "Literata Variable", "Times New Roman", serif',
};

export function fontStack(font: TextFont): string {
  return fontStacks[font] ?? fontStacks.Inter;
}

/** The face that the operator chose for this type of cue. */
export function cueFont(type: CueType, format: TextFormat): string {
  if (type === 'bible') return fontStack(format.scriptureFont);
  return fontStack(type === 'song' ? format.songFont : 'Inter');
}

export function cueTextColor(type: CueType, format: TextFormat): string {
  if (type === 'bible') return colorOr(format.scriptureColor, '#fff2c7');
  return type === 'song' ? colorOr(format.songColor, '#f8fbff') : '#f8fbff';
}

/** Colours come from files and other computers: whatever is no plain colour is not painted with. */
export function colorOr(color: string | undefined, fallback: string): string {
  return color && /^#[0-9a-f]{6}$/i.test(color) ? color : fallback;
}
