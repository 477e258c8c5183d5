import { Refusal } from '../../../shared/refusal.ts';

/** A file's text. Lyrics that were typed years ago on Windows are in UTF-16 or its western code page, not in UTF-8. */
export async function readTextFile(file: Blob): Promise<string> {
  const text = decoded(new Uint8Array(await file.arrayBuffer()));
  // Read all the same, a document of a word processor or a PDF would become a song of a thousand signs.
  if (text.includes('\0')) throw new Refusal('That file is not plain text. Save its words as text, RTF or HTML first');
  return withLettersOfCodePage(text);
}

function decoded(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

/** Of those with two bytes a letter, the two that write both as numbers. */
const widePages: Readonly<Record<string, string>> = { 936: 'gbk', 949: 'euc-kr' };

/** RTF writes letters as numbers of a code page that it names: `\'f8` is a Czech ř, a Danish ø and a Russian ш. */
function withLettersOfCodePage(text: string): string {
  const [, page] = /^\{\\rtf[^{}]*\\ansicpg(936|949|125[013-8])\b/.exec(text) ?? [];
  if (!page) return text;
  const wide = widePages[page];
  const letters = new TextDecoder(wide ?? `windows-${page}`);
  // Behind a letter's Unicode number stands the same letter for older readers.
  const numbered = new RegExp(`(\\\\u-?\\d+ ?)(?:\\\\'[0-9a-f]{2}){1,${wide ? 2 : 1}}`, 'gi');
  return text
    .replace(numbered, '$1?')
    .replace(/(?:\\'[0-9a-f]{2}[\r\n]*)+/gi, (run) =>
      letters.decode(Uint8Array.from(run.match(/(?<=')../g) ?? [], (byte) => Number.parseInt(byte, 16))),
    );
}
