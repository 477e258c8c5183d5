import type { Loose } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';

/** Keeps the files that phones send to this computer. Idle: it holds none, and takes none. */
export class RemoteMedia {
  async handle({ op }: Loose): Promise<unknown> {
    if (op === 'list') return { assets: [] };
    throw new Refusal('Phone uploads are unavailable');
  }

  async fileForUrl(_address: string): Promise<string | undefined> {
    return undefined;
  }

  async close(): Promise<void> {}
}
