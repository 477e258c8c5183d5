import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import { Busboy } from '@fastify/busboy';
import { HttpRefusal } from '../requests.ts';

/** Node's own five minutes would cut off a long film on a slow network. */
export const LONGEST_REQUEST_MS = 4 * 3_600_000;

export type SentFile = {
  readonly name: string;
  /** As it arrives. Fails unless the form comes to its end. */
  readonly content: AsyncIterable<Buffer>;
};

/** The field `file` of a multipart form, as soon as it begins. A film is never in memory as a whole. */
export function fileOfForm({ body, headers }: Request): Promise<SentFile> {
  const noFile = new HttpRefusal(400, 'Send one file.');
  const cutOff = new HttpRefusal(400, 'The upload was cut off.');
  const type = headers.get('Content-Type') ?? '';
  if (!body || !/^multipart\/form-data;.*boundary=/i.test(type)) throw noFile;
  const form = new Busboy({ headers: { 'content-type': type }, limits: { files: 1, fields: 0 } });
  const source = Readable.fromWeb(body as ReadableStream);

  return new Promise((resolve, reject) => {
    let file: Readable | undefined;
    const isWhole = new Promise<boolean>((ended) => {
      const breakOff = () => {
        file?.destroy(cutOff);
        reject(cutOff);
        ended(false);
      };
      source.on('error', breakOff);
      form.on('error', breakOff).on('finish', () => {
        reject(noFile);
        ended(true);
      });
    });
    async function* contentOf(stream: Readable): AsyncIterable<Buffer> {
      try {
        yield* stream;
      } catch {
        throw cutOff;
      }
      if (!(await isWhole)) throw cutOff;
    }
    form.on('file', (field, stream, name = '') => {
      // Its reader hears of a failure; one that was refused has no reader.
      file = stream.on('error', () => {});
      if (field === 'file') resolve({ name, content: contentOf(stream) });
      else reject(noFile);
    });
    source.pipe(form);
  });
}
