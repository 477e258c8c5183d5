import { isFlag, isNumber, isOneOf, isRecordOf, isText } from '../../../shared/check.ts';

export const textFonts = ['Inter', 'Serif', 'Mono', 'Display', 'Condensed'] as const;
export type TextFont = (typeof textFonts)[number];

/** How words look on every output. */
export type TextFormat = {
  readonly bold: boolean;
  readonly italic: boolean;
  readonly uppercase: boolean;
  readonly align: 'left' | 'center' | 'right';
  /** 30 to 90; a line on a 1920 px wide picture is 1.45 times as high. */
  readonly size: number;
  readonly songColor: string;
  readonly songFont: TextFont;
  readonly scriptureColor: string;
  readonly scriptureFont: TextFont;
};

export const defaultTextFormat: TextFormat = {
  bold: true,
  italic: false,
  uppercase: false,
  align: 'left',
  size: 58,
  songColor: '#f8fbff',
  songFont: 'Inter',
  scriptureColor: '#fff2c7',
  scriptureFont: 'Serif',
};

export const isTextFormat = isRecordOf<TextFormat>({
  bold: isFlag,
  italic: isFlag,
  uppercase: isFlag,
  align: isOneOf(['left', 'center', 'right']),
  size: isNumber,
  songColor: isText,
  songFont: isOneOf(textFonts),
  scriptureColor: isText,
  scriptureFont: isOneOf(textFonts),
});
