import { Refusal } from '../../../shared/refusal.ts';

/** A file's text. Lyrics that were typed years ago on Windows are in UTF-16 or a code page, not in UTF-8. */
export async function readTextFile(file: Blob): Promise<string> {
  const text = decoded(new Uint8Array(await file.arrayBuffer()));
  // Read all the same, a document of a word processor or a PDF would become a song of a thousand signs.
  if (text.includes('\0')) throw new Refusal('That file is not plain text. Save its words as text, RTF or HTML first');
  return withLettersOfCodePage(text);
}

/** What an XML file or a web page says of its letters. */
const ENCODING = /<\?xml[^<>]*\sencoding\s*=\s*["']([\w:-]+)|<meta\s[^<>]*\bcharset\s*=\s*["']?([\w:-]+)/i;

function decoded(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const western = new TextDecoder('windows-1252');
  const [, xml, page] = ENCODING.exec(western.decode(bytes.subarray(0, 2048)).replaceAll('\0', '')) ?? [];
  const named = xml ?? page ?? 'utf-8';
  // Each of its signs has a zero, whose place tells the order.
  if (/^utf-16/i.test(named) && (first === 0 || second === 0)) {
    return new TextDecoder(first === 0 ? 'utf-16be' : 'utf-16le').decode(bytes);
  }
  // Many a file was converted to UTF-8 and still names its old encoding.
  for (const encoding of ['utf-8', named]) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes);
    } catch {
      // Not in this one, or nobody knows it.
    }
  }
  return western.decode(bytes);
}

/** Of those with two bytes a letter, the two that write both as numbers. */
const widePages: Readonly<Record<string, string>> = { 936: 'gbk', 949: 'euc-kr' };

/** RTF writes letters as numbers of a code page that it names: `\'f8` is a Czech ř, a Danish ø and a Russian ш. */
function withLettersOfCodePage(text: string): string {
  const [, page] = /^\{\\rtf[^{}]*\\ansicpg(936|949|125[013-8])\b/.exec(text) ?? [];
  if (!page) return text;
  const wide = widePages[page];
  const letters = new TextDecoder(wide ?? `windows-${page}`);
  // Behind a letter's Unicode number stands the same letter for older readers: that one is left to the reader of RTF.
  const numbers = new RegExp(
    `(\\\\u-?\\d+ ?(?:\\\\'[0-9a-f]{2}){1,${wide ? 2 : 1}})|(?:\\\\'[0-9a-f]{2}[\r\n]*)+`,
    'gi',
  );
  return text.replace(numbers, (run, numbered?: string) => {
    const bytes = Uint8Array.from(run.match(/(?<=')../g) ?? [], (byte: string) => Number.parseInt(byte, 16));
    return numbered ?? letters.decode(bytes).replace(/[\\{}]/g, '\\$&');
  });
}
