import { isNumber, isText } from '../../../shared/check.ts';
import { asRecord, type Loose } from '../../../shared/record.ts';
import type { Verse } from '../../../shared/scripture-reference.ts';

/** The verses in a reply of the chapter service, without its headings and without verses that have no text. */
export function chapterVerses(reply: Loose): readonly Verse[] {
  return listOf(asRecord(reply.chapter).content)
    .map(asRecord)
    .flatMap(({ type, number, content }) =>
      type === 'verse' && isNumber(number) ? { verse: number, text: chapterText(content) } : [],
    )
    .filter(({ text }) => text);
}

function chapterText(content: unknown): string {
  return listOf(content)
    .map((piece) => {
      const { text, heading, lineBreak } = asRecord(piece);
      return [piece, text, heading].find(isText) ?? (lineBreak ? '\n' : '');
    })
    .join(' ')
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .trim();
}

/** The verse numbers in a reply of the passage service. */
export function verseNumbers(reply: Loose): readonly number[] {
  return listOf(reply.verses)
    .map((entry) => Number(asRecord(entry).verse))
    .filter((verse) => verse >= 1);
}

const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
