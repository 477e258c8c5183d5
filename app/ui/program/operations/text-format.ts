import type { Operation } from '../../shell/operation.ts';
import type { TextFormat } from '../model/text-format.ts';
import { changeProgram } from './change-program.ts';

const sentences: Readonly<Record<keyof TextFormat, string>> = {
  bold: 'Bold text toggled',
  italic: 'Italic text toggled',
  uppercase: 'Capitalization toggled',
  align: 'Text alignment changed',
  size: 'Text size adjusted',
  songFont: 'Song font changed',
  songColor: 'Song color changed',
  scriptureFont: 'Scripture font changed',
  scriptureColor: 'Scripture color changed',
};

export type TextFormatChange = {
  [Field in keyof TextFormat]: [field: Field, value: TextFormat[Field]];
}[keyof TextFormat];

/** Shows on every output at once, without a TAKE. */
export const setTextFormat: Operation<TextFormatChange> = (state, _, ...[field, value]) =>
  changeProgram(state, { textFormat: { ...state.program.textFormat, [field]: value } }, sentences[field]);
