/*
 * Gathers stereo input into interleaved blocks, hands each full one to the callback while enabled,
 * and plays BLOCKS_LATE blocks behind. Rendering drives this: it stores the input, plays the
 * answer for the block that is due or else the kept input, and closes a block once it is full.
 * Settings and answers arrive between renders. Answers and kept input are found by the same block
 * number, so they stay aligned.
 */
import { BLOCKS_LATE, EFFECT_BLOCK } from '../../../shared/vst3-request.ts';

export type Vst3BridgeControl =
  | { readonly type: 'latency'; readonly value: number }
  | { readonly type: 'enabled'; readonly value: boolean }
  | { readonly type: 'audio'; readonly id: number; readonly pcm: ArrayLike<number> }
  | { readonly type: 'stop' };

export type Vst3BlockMessage = { readonly type: 'process'; readonly id: number; readonly pcm: Float32Array };

/**
 * Sends its input away in blocks, and plays what comes back. For a block that doesn't come in time it plays the input,
 * exactly as late: sound neither stops nor jumps.
 */
export class VstBridge {
  readonly #post: (message: Vst3BlockMessage) => void;
  readonly #blocks = new Map<number, ArrayLike<number>>();
  readonly #dry = new Map<number, Float32Array>();
  #input = new Float32Array(EFFECT_BLOCK * 2);
  /** The block that is being filled, and how far. */
  #frame = 0;
  #offset = 0;
  #enabled = false;
  /** Of the plug-ins, in samples. */
  #latency = 0;
  #isStopped = false;

  constructor(post: (message: Vst3BlockMessage) => void) {
    this.#post = post;
  }

  hear(message: Vst3BridgeControl): void {
    // An answer to a block whose turn is over is dropped by the last test. The clean-up deletes
    // one number per block and would never come back for it.
    if (message.type === 'latency') this.#latency = message.value;
    else if (message.type === 'enabled') this.#enabled = message.value;
    else if (message.type === 'stop') this.#isStopped = true;
    else if (Math.abs(message.id - this.#frame) <= BLOCKS_LATE) this.#blocks.set(message.id, message.pcm);
  }

  /** Whether it goes on. */
  render(input: readonly Float32Array[], output: readonly Float32Array[]): boolean {
    if (this.#isStopped) return false;
    const frames = output[0]?.length ?? 0;
    const played = this.#frame - BLOCKS_LATE;
    const wet = this.#enabled ? this.#blocks.get(played) : undefined;
    for (let side = 0; side < 2; side++) {
      const from = input[side] ?? input[0];
      const to = output[side];
      for (let index = 0; index < frames; index++) {
        const place = this.#offset + index;
        const sample = from?.[index] ?? 0;
        this.#input[place * 2 + side] = Number.isFinite(sample) ? sample : 0;
        if (to) to[index] = wet?.[place * 2 + side] ?? this.#drySample(played * EFFECT_BLOCK + place, side);
      }
    }
    // Renders have to fill a block exactly: a write past the end of a typed array is lost without
    // an error.
    this.#offset += frames;
    if (this.#offset >= EFFECT_BLOCK) this.#finishBlock();
    return true;
  }

  #drySample(position: number, side: number): number {
    // The plug-ins' sound lies #latency samples late within their answers, so the dry sound is
    // taken that much earlier to match.
    const then = position - this.#latency;
    const block = Math.floor(then / EFFECT_BLOCK);
    return this.#dry.get(block)?.[(then - block * EFFECT_BLOCK) * 2 + side] ?? 0;
  }

  #finishBlock(): void {
    this.#dry.set(this.#frame, this.#input);
    if (this.#enabled) this.#post({ type: 'process', id: this.#frame, pcm: this.#input });
    // The full array is still held by #dry, so the next block needs its own.
    this.#input = new Float32Array(EFFECT_BLOCK * 2);
    this.#offset = 0;
    this.#frame += 1;
    // Forgets the block just played. Were BLOCKS_LATE 3, finishing block 9 makes #frame 10, and 10
    // - 3 - 1 = 6 has had its turn.
    this.#blocks.delete(this.#frame - BLOCKS_LATE - 1);
    // The dry sound reaches back by the latency too, rounded up to whole blocks.
    const oldest = this.#frame - BLOCKS_LATE - 2 - Math.ceil(this.#latency / EFFECT_BLOCK);
    for (const id of this.#dry.keys()) if (id < oldest) this.#dry.delete(id);
  }
}
