import { Refusal } from '../../../shared/refusal.ts';

/** A file's text. Lyrics that were typed years ago on Windows are in UTF-16 or a code page, not in UTF-8. */
export async function readTextFile(file: Blob): Promise<string> {
  const text = decoded(new Uint8Array(await file.arrayBuffer()));
  // Read all the same, a document of a word processor or a PDF would become a song of a thousand signs.
  if (text.includes('\0')) throw new Refusal('That file is not plain text. Save its words as text, RTF or HTML first');
  return text;
}

/** What an XML file or a web page says of its letters. */
const ENCODING = /<\?xml[^<>]*\sencoding\s*=\s*["']([\w:-]+)|<meta\s[^<>]*\bcharset\s*=\s*["']?([\w:-]+)/i;

function decoded(bytes: Uint8Array): string {
  const [first, second] = bytes;
  if (first === 0xff && second === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (first === 0xfe && second === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  const western = new TextDecoder('windows-1252');
  const [, xml, page] = ENCODING.exec(western.decode(bytes.subarray(0, 2048))) ?? [];
  // Many a file was converted to UTF-8 and still names its old encoding.
  for (const encoding of ['utf-8', xml ?? page ?? 'utf-8']) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(bytes);
    } catch {
      // Not in this one, or nobody knows it.
    }
  }
  return western.decode(bytes);
}
