import { BLOCKS_LATE, EFFECT_BLOCK, type PluginAnswer, type Vst3BlockMessage } from '../../../shared/vst3-request.ts';
import { GapWatch } from './gap-watch.ts';
import type { BlockLine } from './plugin-line.ts';

export type HostedEffectControl =
  | { readonly type: 'line'; readonly port: MessagePort }
  | { readonly type: 'latency'; readonly value: number }
  | { readonly type: 'enabled'; readonly value: boolean }
  | { readonly type: 'stop' };

/** Blocks come too late, and the input is played. */
export type HostedEffectReport = { readonly type: 'late' };

/**
 * Sends its input away in blocks, and plays what comes back. For a block that doesn't come in time it plays the input,
 * exactly as late: sound neither stops nor jumps.
 */
export class HostedEffect {
  readonly #line: BlockLine<Vst3BlockMessage>;
  readonly #report: (report: HostedEffectReport) => void;
  readonly #blocks = new Map<number, ArrayLike<number>>();
  readonly #dry = new Map<number, Float32Array>();
  readonly #gaps = new GapWatch();
  #input = new Float32Array(EFFECT_BLOCK * 2);
  /** The block that is being filled, and how far. */
  #frame = 0;
  #offset = 0;
  #enabled = false;
  /** Of the plug-ins, in samples. */
  #latency = 0;
  #isStopped = false;

  constructor(line: BlockLine<Vst3BlockMessage>, report: (report: HostedEffectReport) => void) {
    this.#line = line;
    this.#report = report;
  }

  hear(message: Exclude<HostedEffectControl, { type: 'line' }> | PluginAnswer): void {
    if (message.type === 'latency') this.#latency = message.value;
    else if (message.type === 'stop') this.#isStopped = true;
    else if (message.type === 'enabled') {
      this.#enabled = message.value;
      this.#gaps.reset();
    } else {
      // What was played while they were still starting was never sent to them.
      this.#gaps.answered(this.#frame);
      if (Math.abs(message.id - this.#frame) <= BLOCKS_LATE) this.#blocks.set(message.id, message.pcm);
    }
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
        const heard = wet?.[place * 2 + side] ?? this.#drySample(played * EFFECT_BLOCK + place, side);
        this.#gaps.hear(heard);
        if (to) to[index] = heard;
      }
    }
    this.#offset += frames;
    if (this.#offset < EFFECT_BLOCK) return true;
    if (this.#gaps.finish(played, wet !== undefined)) this.#report({ type: 'late' });
    this.#finishBlock();
    return true;
  }

  #drySample(position: number, side: number): number {
    const then = position - this.#latency;
    const block = Math.floor(then / EFFECT_BLOCK);
    return this.#dry.get(block)?.[(then - block * EFFECT_BLOCK) * 2 + side] ?? 0;
  }

  #finishBlock(): void {
    this.#dry.set(this.#frame, this.#input);
    if (this.#enabled && this.#line.isFree) this.#line.post({ id: this.#frame, pcm: this.#input });
    this.#input = new Float32Array(EFFECT_BLOCK * 2);
    this.#offset = 0;
    this.#frame += 1;
    this.#blocks.delete(this.#frame - BLOCKS_LATE - 1);
    const oldest = this.#frame - BLOCKS_LATE - 2 - Math.ceil(this.#latency / EFFECT_BLOCK);
    for (const id of this.#dry.keys()) if (id < oldest) this.#dry.delete(id);
  }
}
