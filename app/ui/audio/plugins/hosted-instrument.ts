import { clamp } from '../../../shared/clamp.ts';
import {
  BLOCKS_LATE,
  EFFECT_BLOCK,
  INSTRUMENT_BLOCK,
  type InstrumentBlockMessage,
  type InstrumentEvent,
  MOST_BLOCK_EVENTS,
  midiEventTypes,
  type PluginAnswer,
  type Vst3Transport,
} from '../../../shared/vst3-request.ts';
import { GapWatch } from './gap-watch.ts';
import type { BlockLine } from './plugin-line.ts';

const MOST_QUEUED = 8192;
const BEHIND_SECONDS = 2;
/** 64 ms: a player still bears with it. */
const LONGEST_CUSHION = 12;
const CALM_BLOCKS = 2000;
/** Instrument blocks in the longest one that a plug-in takes: played ahead, they travel together. */
const MOST_TOGETHER = EFFECT_BLOCK / INSTRUMENT_BLOCK;

export type HostedInstrumentControl =
  | { readonly type: 'line'; readonly port: MessagePort }
  | { readonly type: 'events'; readonly events: readonly InstrumentEvent[] }
  | ({ readonly type: 'transport' } & Vst3Transport)
  /** How many blocks are played in advance; a whole `EFFECT_BLOCK` at least, or none. What is live is so much later. */
  | { readonly type: 'ahead'; readonly blocks: number }
  | { readonly type: 'panic' }
  | { readonly type: 'stop' };

/** `late`: a gap begins. `behind`: it has lasted for so long that it won't end. */
export type HostedInstrumentReport = { readonly type: 'late' | 'behind' };

/**
 * Asks for an instrument's sound block by block, each with the events that are due in it. Where the events are known early
 * it asks early too, and the plug-in's time runs ahead of what is heard. A late block is silence.
 */
export class HostedInstrument {
  readonly #sampleRate: number;
  readonly #line: BlockLine<InstrumentBlockMessage>;
  readonly #report: (report: HostedInstrumentReport) => void;
  /** Where the samples of each block are, and at which frame they start. */
  readonly #blocks = new Map<number, { readonly pcm: ArrayLike<number>; readonly start: number }>();
  readonly #gaps = new GapWatch();
  /** By the id of each request that has no answer yet, its first block. */
  readonly #asked = new Map<number, number>();
  #lastId = -1;
  /** The earliest first. */
  #events: InstrumentEvent[] = [];
  #transport: Vst3Transport = { tempo: 120, beat: 0, playing: false };
  /** The block at which the transport's beat was told. */
  #toldAt = 0;
  /** The block that is being rendered, and how far. */
  #frame = 0;
  #offset = 0;
  #ahead = 0;
  /** What live sound is ahead by, in blocks; and the blocks since one was missing. */
  #cushion = 0;
  #calm = 0;
  /** The block to ask for next. */
  #next = 0;
  #enabled = true;

  constructor(
    sampleRate: number,
    line: BlockLine<InstrumentBlockMessage>,
    report: (report: HostedInstrumentReport) => void,
  ) {
    this.#sampleRate = sampleRate;
    this.#line = line;
    this.#report = report;
  }

  hear(message: Exclude<HostedInstrumentControl, { type: 'line' }> | PluginAnswer): void {
    if (message.type === 'audio') {
      this.#store(message);
    } else if (message.type === 'events') {
      const all = this.#events.concat(message.events);
      this.#events = all.length > MOST_QUEUED ? [] : all.sort((one, other) => one.frame - other.frame);
    } else if (message.type === 'transport') {
      this.#transport = message;
      this.#toldAt = this.#frame;
      // A song that begins right after another still finds blocks asked for in advance: its first notes would miss them.
      if (message.playing) this.#next = Math.min(this.#next, this.#frame);
    } else if (message.type === 'ahead') {
      this.#ahead = message.blocks;
    } else if (message.type === 'panic') {
      // Due before all else: a note that follows the panic isn't ended by it.
      const off = { frame: 0, type: midiEventTypes.noteOff, value: 0 };
      this.#events = Array.from({ length: 16 * 128 }, (_, key) => ({ ...off, channel: key >> 7, number: key & 127 }));
      this.#blocks.clear();
      this.#asked.clear();
      this.#gaps.reset();
      this.#next = this.#frame;
    } else {
      this.#enabled = false;
    }
  }

  /** `now`: the context's frame at which this quantum begins. Answers whether it goes on. */
  render(output: readonly Float32Array[], now: number): boolean {
    if (!this.#enabled) return false;
    const frames = output[0]?.length ?? 0;
    const block = this.#blocks.get(this.#frame - BLOCKS_LATE);
    const start = (block?.start ?? 0) + this.#offset;
    for (const [side, to] of output.entries()) {
      for (let index = 0; index < frames; index++) {
        const played = block?.pcm[(start + index) * 2 + side] ?? 0;
        const sample = Number.isFinite(played) ? played : 0;
        to[index] = sample;
        this.#gaps.hear(sample);
      }
    }
    this.#offset += frames;
    if (this.#offset < INSTRUMENT_BLOCK) return true;
    this.#watch(block !== undefined);
    this.#finishBlock(now + frames);
    return true;
  }

  #store({ id, pcm }: PluginAnswer): void {
    const first = this.#asked.get(id);
    this.#asked.delete(id);
    if (first === undefined) return;
    this.#gaps.answered(first);
    for (let block = first, start = 0; start * 2 < pcm.length; block += 1, start += INSTRUMENT_BLOCK)
      if (block >= this.#frame - BLOCKS_LATE) this.#blocks.set(block, { pcm, start });
  }

  /** Where blocks come late, live sound gets a longer way, bit by bit; a calm computer gets the short one back. */
  #watch(isThere: boolean): void {
    const isHeard = this.#gaps.finish(this.#frame - BLOCKS_LATE, isThere);
    const { length } = this.#gaps;
    if (isHeard) this.#report({ type: 'late' });
    if (length === Math.ceil((BEHIND_SECONDS * this.#sampleRate) / INSTRUMENT_BLOCK)) this.#report({ type: 'behind' });
    this.#calm = length > 0 ? 0 : this.#calm + 1;
    if (length === 1) this.#cushion = Math.min(this.#cushion + 2, LONGEST_CUSHION);
    if (this.#calm < CALM_BLOCKS) return;
    this.#cushion = Math.max(0, this.#cushion - 1);
    this.#calm = 0;
  }

  #finishBlock(end: number): void {
    // What there was no time to ask for stays silent, and its events go with the next.
    this.#next = Math.max(this.#next, this.#frame);
    const ahead = this.#ahead || this.#cushion;
    const count = ahead < MOST_TOGETHER ? 1 : MOST_TOGETHER;
    const last = this.#frame + ahead;
    while (this.#next + count - 1 <= last && this.#line.isFree)
      this.#ask(end + (this.#next - this.#frame - 1) * INSTRUMENT_BLOCK, count);
    this.#offset = 0;
    this.#frame += 1;
    this.#blocks.delete(this.#frame - BLOCKS_LATE - 1);
  }

  /** For the next blocks, the first of which begins at the context's frame `start`. */
  #ask(start: number, count: number): void {
    const frames = count * INSTRUMENT_BLOCK;
    const later = this.#events.findIndex(({ frame }) => frame >= start + frames);
    // The host refuses a fuller block whole. The rest wait for the next.
    const due = this.#events.splice(0, Math.min(later < 0 ? this.#events.length : later, MOST_BLOCK_EVENTS));
    const events = due.map((event) => ({ ...event, offset: clamp(event.frame - start, 0, frames - 1) }));
    const { tempo, beat, playing } = this.#transport;
    const seconds = ((this.#next - this.#toldAt) * INSTRUMENT_BLOCK) / this.#sampleRate;
    this.#asked.set(++this.#lastId, this.#next);
    this.#next += count;
    this.#line.post({
      ...{ id: this.#lastId, instrument: count === 1, pcm: new Float32Array(frames * 2), events },
      ...{ tempo, beat: Math.max(0, beat + (seconds * tempo) / 60), playing },
    });
  }
}
