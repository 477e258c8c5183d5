import type { Vst3Insert } from '../../../shared/vst3-chains.ts';
import {
  BLOCKS_LATE,
  INSTRUMENT_BLOCK,
  type InstrumentEvent,
  midiEventTypes,
  type Vst3Bridge,
} from '../../../shared/vst3-request.ts';
import type { HostedInstrumentControl, HostedInstrumentReport } from '../../audio/plugins/hosted-instrument.ts';
import { loadWorklet } from '../../audio/worklet-loader.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { VoiceHandle } from './synth-voice.ts';

const FAILED = 'Instrument processor failed; instrument silenced';

export type InstrumentReports = {
  /** It has fallen silent. */
  onFailure(message: string): void;
  /** A part of its sound came too late, and is missing. */
  onLate(name: string): void;
};

/** A plug-in that plays one track. It runs in the host; a processor asks it for each block, and plays the answers. */
export class Vst3InstrumentNode {
  /** With the state that it was last known to have. */
  plugin: Vst3Insert;
  closed = false;
  readonly #host: Vst3Bridge;
  readonly #chain: string;
  readonly #reports: InstrumentReports;
  #processor: AudioWorkletNode | undefined;
  /** Frames. */
  #latency = 0;
  /** Seconds. */
  #ahead = 0;

  constructor(host: Vst3Bridge, trackId: string, plugin: Vst3Insert, reports: InstrumentReports) {
    this.#host = host;
    this.#chain = `song-instrument-${trackId}`;
    this.plugin = plugin;
    this.#reports = reports;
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
    processor.port.onmessage = ({ data }: MessageEvent<HostedInstrumentReport>) => {
      if (data.type === 'late') this.#reports.onLate(this.plugin.name);
      else this.#fail('Instrument could not keep up; stopped safely');
    };
    processor.connect(destination);
    this.#processor = processor;
    const { port1, port2 } = new MessageChannel();
    this.#tell({ type: 'line', port: port1 }, port1);
    this.#host({ op: 'connect', chain: this.#chain, port: port2 }).catch((problem) =>
      this.#fail(sentenceOf(problem, FAILED)),
    );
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

  /** `beat` is the song's now. What the plug-in plays now is heard later. */
  transport(tempo: number, beat: number, playing: boolean): void {
    const { sampleRate = 1 } = this.#processor?.context ?? {};
    this.#tell({ type: 'transport', tempo, beat: beat + ((this.#latency / sampleRate) * tempo) / 60, playing });
  }

  /** A busy computer isn't heard as long as the plug-in is so far ahead. What is played live comes so much later. */
  playAhead(seconds: number): void {
    if (seconds === this.#ahead) return;
    this.#ahead = seconds;
    const { sampleRate = 1 } = this.#processor?.context ?? {};
    this.#tell({ type: 'ahead', blocks: Math.round((seconds * sampleRate) / INSTRUMENT_BLOCK) });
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

  #tell(message: HostedInstrumentControl, ...ports: readonly MessagePort[]): void {
    this.#processor?.port.postMessage(message, [...ports]);
  }

  #fail(message: string): void {
    if (this.closed) return;
    this.close();
    this.#reports.onFailure(message);
  }

  #unload(): void {
    this.#host({ op: 'close', chain: this.#chain }).catch(() => {});
  }
}
