import { Transform } from 'node:stream';
import { Refusal, refuseUnless } from '../../shared/refusal.ts';

const INTERLEAVED = 0x24;
const LONGEST_HEADER = 16_384;
const LONGEST_BODY = 512 * 1024;

/** Given the lines of a message's header, its first included, and its body. */
export type Rewrite = (lines: readonly string[], body: Buffer) => Buffer;

export const isHeader = (line: string, name: string): boolean => line.toLowerCase().startsWith(`${name}:`);

export const headerValue = (line: string): string => line.slice(line.indexOf(':') + 1).trim();

/** The values of all lines of that name, which is given in lower case. */
export const headersOf = (lines: readonly string[], name: string): readonly string[] =>
  lines.filter((line, index) => index > 0 && isHeader(line, name)).map(headerValue);

/** One message, with the length that its body has now. */
export function packet(lines: readonly string[], body: Buffer): Buffer {
  const header = lines.filter((line) => !isHeader(line, 'content-length'));
  if (body.length > 0) header.push(`Content-Length: ${body.length}`);
  return Buffer.concat([Buffer.from(`${header.join('\r\n')}\r\n\r\n`), body]);
}

/** Cuts a connection into messages, which are rewritten, and the packets of video between them, which pass. */
export function framed(rewrite: Rewrite): Transform {
  let held: Buffer = Buffer.alloc(0);
  return new Transform({
    transform(chunk: Buffer, _, done) {
      held = held.length > 0 ? Buffer.concat([held, chunk]) : chunk;
      try {
        for (let unit = firstUnit(held, rewrite); unit; unit = firstUnit(held, rewrite)) {
          held = held.subarray(unit.length);
          this.push(unit.passed);
        }
      } catch (problem) {
        return done(problem instanceof Refusal ? problem : new Refusal('Network camera connection interrupted.'));
      }
      done();
    },
  });
}

/** Nothing until it is whole. */
function firstUnit(bytes: Buffer, rewrite: Rewrite): { readonly length: number; readonly passed: Buffer } | undefined {
  if (bytes[0] === INTERLEAVED) {
    const length = 4 + (bytes.length < 4 ? 0 : bytes.readUInt16BE(2));
    return bytes.length < length ? undefined : { length, passed: bytes.subarray(0, length) };
  }
  const end = bytes.indexOf('\r\n\r\n');
  refuseUnless((end < 0 ? bytes.length : end) <= LONGEST_HEADER, 'RTSP header too large.');
  if (end < 0) return;
  // The decoder takes a bare line feed for the end of a line too, and must not find a header that we haven't.
  const lines = bytes.toString('utf8', 0, end).split(/[\r\n]+/);
  const [size = '0'] = headersOf(lines, 'content-length');
  refuseUnless(/^\d+$/.test(size) && Number(size) <= LONGEST_BODY, 'RTSP body too large.');
  const length = end + 4 + Number(size);
  return bytes.length < length ? undefined : { length, passed: rewrite(lines, bytes.subarray(end + 4, length)) };
}
