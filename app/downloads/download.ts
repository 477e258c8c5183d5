import { ORIGIN } from '../origin/asset-router.ts';
import type { Fetch } from '../origin/request-forwarder.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';

/** Asks the service for a file. A redirect is an answer like any other failure; the time runs until the last byte. */
export function fetchFile(service: Fetch, path: string, timeoutMs: number): Promise<Response> {
  const request = new Request(ORIGIN + path, { signal: AbortSignal.timeout(timeoutMs) });
  return service(request, new Headers({ 'Cache-Control': 'no-cache' }));
}

/** The blocks of an answer, as long as they stay within the limit. */
export async function* boundedBlocks(response: Response, limit: number): AsyncGenerator<Uint8Array> {
  if (!response.body) throw new Refusal('Empty download');
  const reader = response.body.getReader();
  try {
    let length = 0;
    for (let block = await reader.read(); !block.done; block = await reader.read()) {
      length += block.value.length;
      if (length > limit) throw new Refusal('Download exceeds size limit');
      yield block.value;
    }
  } finally {
    await reader.cancel().catch(() => {});
  }
}

export async function readBounded(response: Response, limit: number): Promise<Buffer> {
  const blocks: Uint8Array[] = [];
  for await (const block of boundedBlocks(response, limit)) blocks.push(block);
  return Buffer.concat(blocks);
}

/** Refuses an answer without reading it, and lets its connection go. */
export async function refuse(response: Response, sentence: string): Promise<never> {
  await response.body?.cancel().catch(() => {});
  throw new Refusal(sentence);
}

/** The service answers, and has no such file. */
export class NotPublished extends Refusal {}

export async function fetchJson(service: Fetch, path: string, limit: number): Promise<unknown> {
  const response = await fetchFile(service, path, 15_000);
  if (response.status === 404) {
    await response.body?.cancel().catch(() => {});
    throw new NotPublished('Nothing was published there');
  }
  if (!response.ok) await refuse(response, 'Unavailable');
  return JSON.parse((await readBounded(response, limit)).toString());
}

export const DISK_FULL = 'The disk is full. Make room on it and try again.';

export function isDiskFull(failure: unknown): boolean {
  const { code } = asRecord(failure);
  return code === 'ENOSPC' || code === 'EDQUOT';
}
