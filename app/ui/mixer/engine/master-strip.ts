import { meterAnalyser } from '../../audio/analyser-level.ts';
import { CoreChain } from '../../effects/engine/core-chain.ts';
import { chainLatency } from '../../effects/model/latency.ts';
import { masterInserts } from '../model/core-inserts.ts';
import { type AudioMaster, defaultAudioMaster } from '../model/master.ts';
import { glide } from './glide.ts';
import type { InsertRack } from './insert-rack.ts';
import { METER_MS, peakDbOf } from './levels.ts';

const usualInserts = masterInserts(defaultAudioMaster.compressor, defaultAudioMaster.limiter);

/** Effects, fader, compressor and limiter of the whole mix. */
export class MasterStrip {
  readonly input: GainNode;
  /** After the limiter. */
  readonly output: AudioNode;
  readonly #rack: InsertRack;
  readonly #fader: GainNode;
  readonly #dynamics: CoreChain;
  readonly #meter: AnalyserNode;

  constructor(context: BaseAudioContext, rack: InsertRack) {
    this.#rack = rack;
    this.input = new GainNode(context);
    this.#fader = new GainNode(context);
    rack.attach(context, 'master', this.input).connect(this.#fader);
    this.#dynamics = new CoreChain(this.#fader, usualInserts);
    this.output = this.#dynamics.output;
    this.#meter = meterAnalyser(context, METER_MS);
    this.output.connect(this.#meter);
  }

  /** Seconds from its input to its output. Neither of its processors changes it by being switched. */
  get latency(): number {
    return this.#rack.latency('master') + chainLatency(usualInserts, this.input.context.sampleRate);
  }

  /** dBFS: the largest since the last look. */
  get peak(): number {
    return peakDbOf(this.#meter);
  }

  /** dB: the most that compressor or limiter turn down. */
  get reduction(): number {
    return this.#dynamics.reduction;
  }

  apply({ mute, fader, compressor, limiter }: AudioMaster): void {
    glide(this.input.context, this.#fader.gain, mute ? 0 : fader, 0.02);
    this.#dynamics.set(masterInserts(compressor, limiter));
  }

  close(): void {
    this.#dynamics.close();
    this.#rack.detach('master');
  }
}
