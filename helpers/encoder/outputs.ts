import type { EncoderOutputStatus } from '../../app/shared/encoder-api.ts';
import { refuseUnless } from '../../app/shared/refusal.ts';
import { findVideoEncoder, type VideoEncoder } from './ffmpeg.ts';
import type { Order } from './order.ts';
import { Output, type Tools } from './output.ts';

const STARTING = 'Local encoder is still starting';
const NO_FFMPEG = 'No ffmpeg with an H.264 encoder was found. Install it, or name it in FFMPEG_PATH, and start again.';

/** The outputs by their ids, each with an ffmpeg of its own: one that fails takes no other along. */
export class Outputs {
  readonly #tools: Tools;
  readonly #byId = new Map<string, Output>();
  /** Also those that were replaced, and still send their last frames. */
  readonly #alive = new Set<Output>();
  readonly #encoder: Promise<VideoEncoder | undefined>;
  #problem = STARTING;

  constructor(tools: Tools) {
    this.#tools = tools;
    this.#encoder = findVideoEncoder(tools.ffmpeg).then((found) => {
      this.#problem = found ? '' : NO_FFMPEG;
      return found;
    });
  }

  /** Why nothing can be encoded now. Empty when it can. */
  get problem(): string {
    return this.#problem;
  }

  get status(): readonly EncoderOutputStatus[] {
    return [...this.#byId.values()].map((output) => output.report());
  }

  /** Always a new ffmpeg: the slices that follow begin with a header of their own. */
  async start(order: Order): Promise<void> {
    const best = await this.#encoder;
    refuseUnless(best !== undefined, NO_FFMPEG);
    // A server takes one sender for a key.
    while (this.#byId.has(order.id)) await this.stop(order.id);
    const output = new Output(order, order.hardwareAcceleration ? best : 'libx264', this.#tools);
    this.#byId.set(order.id, output);
    this.#alive.add(output);
  }

  /**
   * Without an id the slice is for all, and counts as taken while one of them takes it. Tells whether a server has let one
   * of them in.
   */
  async write(slice: Uint8Array, id?: string): Promise<boolean> {
    const takers = [...this.#byId].filter(([own]) => id === undefined || own === id);
    refuseUnless(takers.length > 0, 'native encoder output stopped');
    const results = await Promise.allSettled(takers.map(([, output]) => output.write(slice)));
    const refusals = results.filter((result) => result.status === 'rejected');
    if (refusals.length === results.length) throw refusals[0]?.reason;
    return results.some((result) => result.status === 'fulfilled' && result.value);
  }

  async stop(id: string): Promise<void> {
    const output = this.#byId.get(id);
    if (!output) return;
    this.#byId.delete(id);
    await output.stop();
    this.#alive.delete(output);
  }

  async stopAll(): Promise<void> {
    await Promise.all([...this.#byId.keys()].map((id) => this.stop(id)));
  }

  /** For a process that is about to end, and can wait for nothing. */
  killAll(): void {
    for (const output of this.#alive) output.kill();
  }
}
