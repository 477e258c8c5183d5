import { clamp } from '../../../shared/clamp.ts';
import {
  BLOCKS_LATE,
  INSTRUMENT_BLOCK,
  type InstrumentEvent,
  MOST_BLOCK_EVENTS,
  midiEventTypes,
  type Vst3MidiEvent,
  type Vst3Transport,
} from '../../../shared/vst3-request.ts';

const MOST_QUEUED = 8192;

export type InstrumentBridgeControl =
  | { readonly type: 'audio'; readonly id: number; readonly pcm: ArrayLike<number> }
  | { readonly type: 'events'; readonly events: readonly InstrumentEvent[] }
  | ({ readonly type: 'transport' } & Vst3Transport)
  | { readonly type: 'panic' }
  | { readonly type: 'stop' };

export type InstrumentBlockMessage = Vst3Transport & {
  readonly type: 'process';
  readonly id: number;
  readonly events: readonly Vst3MidiEvent[];
};

/** Asks for an instrument's sound block by block, each with the events that are due in it. A late block is silence. */
export class InstrumentBridge {
  readonly #sampleRate: number;
  readonly #post: (message: InstrumentBlockMessage) => void;
  readonly #blocks = new Map<number, ArrayLike<number>>();
  /** The earliest first. */
  #events: InstrumentEvent[] = [];
  #transport: Vst3Transport = { tempo: 120, beat: 0, playing: false };
  /** The block that is being rendered, and how far. */
  #frame = 0;
  #offset = 0;
  #enabled = true;

  constructor(sampleRate: number, post: (message: InstrumentBlockMessage) => void) {
    this.#sampleRate = sampleRate;
    this.#post = post;
  }

  hear(message: InstrumentBridgeControl): void {
    if (message.type === 'audio') {
      if (message.id <= this.#frame && message.id >= this.#frame - BLOCKS_LATE)
        this.#blocks.set(message.id, message.pcm);
    } else if (message.type === 'events') {
      const all = this.#events.concat(message.events);
      this.#events = all.length > MOST_QUEUED ? [] : all.sort((one, other) => one.frame - other.frame);
    } else if (message.type === 'transport') {
      this.#transport = message;
    } else if (message.type === 'panic') {
      // Due before all else: a note that follows the panic isn't ended by it.
      const off = { frame: 0, type: midiEventTypes.noteOff, value: 0 };
      this.#events = Array.from({ length: 16 * 128 }, (_, key) => ({ ...off, channel: key >> 7, number: key & 127 }));
      this.#blocks.clear();
    } else {
      this.#enabled = false;
    }
  }

  /** `now`: the context's frame at which this quantum begins. Answers whether it goes on. */
  render(output: readonly Float32Array[], now: number): boolean {
    if (!this.#enabled) return false;
    const frames = output[0]?.length ?? 0;
    const block = this.#blocks.get(this.#frame - BLOCKS_LATE);
    for (const [side, to] of output.entries()) {
      for (let index = 0; index < frames; index++) {
        const sample = block?.[(this.#offset + index) * 2 + side] ?? 0;
        to[index] = Number.isFinite(sample) ? sample : 0;
      }
    }
    this.#offset += frames;
    if (this.#offset >= INSTRUMENT_BLOCK) this.#finishBlock(now + frames);
    return true;
  }

  #finishBlock(end: number): void {
    const later = this.#events.findIndex(({ frame }) => frame >= end);
    // The host refuses a fuller block whole. The rest wait for the next.
    const due = this.#events.splice(0, Math.min(later < 0 ? this.#events.length : later, MOST_BLOCK_EVENTS));
    const start = end - INSTRUMENT_BLOCK;
    const events = due.map((event) => ({ ...event, offset: clamp(event.frame - start, 0, INSTRUMENT_BLOCK - 1) }));
    const { tempo, beat, playing } = this.#transport;
    this.#post({ type: 'process', id: this.#frame, events, tempo, beat, playing });
    this.#transport = { tempo, playing, beat: beat + ((INSTRUMENT_BLOCK / this.#sampleRate) * tempo) / 60 };
    this.#offset = 0;
    this.#frame += 1;
    this.#blocks.delete(this.#frame - BLOCKS_LATE - 1);
  }
}
