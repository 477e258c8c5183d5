import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { within } from '../../../shared/waiting.ts';
import { LARGEST_LUT_FILE, TOO_LARGE } from '../model/cube-file.ts';
import type { Lut3D } from '../model/lut.ts';
import type { LutParseMessage, LutParseOrder } from './lut-parser-worker.ts';

const PATIENCE_MS = 30_000;

/** In a worker that lives for this one file: a large one takes a second. */
export async function parseCubeLutInWorker(text: string, name: string): Promise<Lut3D> {
  const worker = new Worker(new URL('./lut-parser-worker.ts', import.meta.url), { type: 'module' });
  const parsing = new Promise<LutParseMessage>((resolve) => {
    worker.onmessage = ({ data }: MessageEvent<LutParseMessage>) => resolve(data);
    worker.onerror = () => resolve({ error: 'LUT could not be parsed' });
    worker.postMessage({ text, name } satisfies LutParseOrder);
  });
  const reply = (await within(PATIENCE_MS, parsing)) ?? { error: 'LUT parsing timed out' };
  worker.terminate();
  if ('error' in reply) throw new Refusal(reply.error);
  return { ...reply.lut, values: Array.from(reply.values) };
}

export async function readLutFile(file: File): Promise<Lut3D> {
  refuseUnless(file.size <= LARGEST_LUT_FILE, TOO_LARGE);
  return parseCubeLutInWorker(await file.text(), file.name);
}
