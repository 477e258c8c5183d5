import type { Vst3Insert } from '../../../shared/vst3-chains.ts';
import {
  BLOCKS_LATE,
  INSTRUMENT_BLOCK,
  type InstrumentEvent,
  MOST_BLOCK_EVENTS,
  midiEventTypes,
  type Vst3Bridge,
  type Vst3MidiEvent,
} from '../../../shared/vst3-request.ts';
import type { InstrumentBlockMessage, InstrumentBridgeControl } from '../../audio/plugins/instrument-bridge.ts';
import { loadWorklet } from '../../audio/worklet-loader.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { VoiceHandle } from './synth-voice.ts';

const MOST_IN_FLIGHT = 6;
const BEHIND_MS = 2000;
const FAILED = 'Instrument processor failed; instrument silenced';
const silence = new Float32Array(2 * INSTRUMENT_BLOCK);

/** A plug-in that plays one track. It runs in the host; a processor asks it for each block, and plays the answers. */
export class Vst3InstrumentNode {
  /** With the state that it was last known to have. */
  plugin: Vst3Insert;
  closed = false;
  readonly #host: Vst3Bridge;
  readonly #chain: string;
  readonly #report: (message: string) => void;
  #processor: AudioWorkletNode | undefined;
  /** Frames. */
  #latency = 0;
  #inFlight = 0;
  #behindSince: number | undefined;
  /** The events of blocks that were left out. */
  #owed: Vst3MidiEvent[] = [];

  constructor(host: Vst3Bridge, trackId: string, plugin: Vst3Insert, report: (message: string) => void) {
    this.#host = host;
    this.#chain = `song-instrument-${trackId}`;
    this.plugin = plugin;
    this.#report = report;
  }

  async start(destination: AudioNode): Promise<void> {
    const { context } = destination;
    await loadWorklet(context, 'instrument');
    const plugins = [{ ...this.plugin, instrument: true }];
    const { latency } = await this.#host({ op: 'load', chain: this.#chain, plugins, sampleRate: context.sampleRate });
    this.#latency = BLOCKS_LATE * INSTRUMENT_BLOCK + latency;
    if (this.closed) return this.#unload();
    const processor = new AudioWorkletNode(context, 'corvellan-instrument', {
      numberOfInputs: 0,
      outputChannelCount: [2],
    });
    processor.onprocessorerror = () => this.#fail(FAILED);
    processor.port.onmessage = ({ data }: MessageEvent<InstrumentBlockMessage>) => void this.#process(data);
    processor.connect(destination);
    this.#processor = processor;
  }

  /** Without a time, now. */
  note(pitch: number, velocity: number, when: number | undefined, duration: number, channel: number): VoiceHandle {
    const off = (time?: number) =>
      this.#event({ type: midiEventTypes.noteOff, number: pitch, value: 0, channel }, time);
    this.#event({ type: midiEventTypes.noteOn, number: pitch, value: velocity, channel }, when);
    if (when !== undefined) {
      off(when + duration);
      return { stop: off };
    }
    // A queued end can't be taken back: minutes later it would cut another note of the same key.
    const longest = setTimeout(off, duration * 1000);
    return {
      stop(time) {
        clearTimeout(longest);
        off(time);
      },
    };
  }

  control(number: number, value: number, channel: number): void {
    this.#event({ type: midiEventTypes.control, number, value, channel });
  }

  bend(value: number, channel: number): void {
    this.#event({ type: midiEventTypes.bend, number: 0, value, channel });
  }

  transport(tempo: number, beat: number, playing: boolean): void {
    this.#tell({ type: 'transport', tempo, beat, playing });
  }

  panic(): void {
    this.#tell({ type: 'panic' });
  }

  async state(): Promise<Vst3Insert> {
    const [present] = this.#processor ? await this.#host({ op: 'state', chain: this.#chain }) : [];
    return present ?? this.plugin;
  }

  async editor(): Promise<void> {
    await this.#host({ op: 'editor', chain: this.#chain, index: 0 });
  }

  close(): void {
    if (this.closed) return;
    this.closed = true;
    this.#tell({ type: 'stop' });
    this.#processor?.disconnect();
    this.#processor?.port.close();
    this.#processor = undefined;
    this.#unload();
  }

  /** Sent early by the whole latency, so that it sounds on time. */
  #event(event: Omit<InstrumentEvent, 'frame'>, time?: number): void {
    if (!this.#processor) return;
    const { currentTime, sampleRate } = this.#processor.context;
    const frame = Math.max(0, Math.round((time ?? currentTime) * sampleRate) - this.#latency);
    this.#tell({ type: 'events', events: [{ ...event, frame }] });
  }

  /**
   * A page that stood still for a moment hears of many blocks at once. Those beyond the limit stay silent, and their
   * events go with the next; only a plug-in that stays behind is stopped.
   */
  async #process({ id, events: due, tempo, beat, playing }: InstrumentBlockMessage): Promise<void> {
    if (this.#inFlight >= MOST_IN_FLIGHT) {
      this.#owed.push(...due.map((event) => ({ ...event, offset: 0 })));
      this.#behindSince ??= performance.now();
      if (performance.now() - this.#behindSince > BEHIND_MS) this.#fail('Instrument could not keep up; stopped safely');
      return;
    }
    const all = [...this.#owed, ...due];
    const events = all.splice(0, MOST_BLOCK_EVENTS);
    this.#owed = all.map((event) => ({ ...event, offset: 0 }));
    this.#inFlight += 1;
    try {
      const block = { instrument: true, pcm: silence, events, tempo, beat: Math.max(0, beat), playing };
      this.#tell({ type: 'audio', id, pcm: await this.#host({ op: 'process', chain: this.#chain, ...block }) });
      if (this.#inFlight < BLOCKS_LATE) this.#behindSince = undefined;
    } catch (problem) {
      if (!this.closed) this.#fail(sentenceOf(problem, FAILED));
    } finally {
      this.#inFlight -= 1;
    }
  }

  #tell(message: InstrumentBridgeControl): void {
    this.#processor?.port.postMessage(message);
  }

  #fail(message: string): void {
    if (this.closed) return;
    this.close();
    this.#report(message);
  }

  #unload(): void {
    this.#host({ op: 'close', chain: this.#chain }).catch(() => {});
  }
}
