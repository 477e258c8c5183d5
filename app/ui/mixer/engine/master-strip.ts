import type { AudioMaster } from '../model/master.ts';
import { compressorLatency, LONGEST_RELEASE } from './channel-strip.ts';
import { glide } from './glide.ts';
import type { InsertRack } from './insert-rack.ts';
import { METER_WINDOW } from './levels.ts';

/** Effects, fader, compressor and limiter of the whole mix. */
export class MasterStrip {
  readonly input: GainNode;
  /** After the limiter. */
  readonly output: AnalyserNode;
  readonly #context: BaseAudioContext;
  readonly #rack: InsertRack;
  readonly #fader: GainNode;
  readonly #compressor: DynamicsCompressorNode;
  readonly #limiter: DynamicsCompressorNode;

  constructor(context: BaseAudioContext, rack: InsertRack) {
    this.#context = context;
    this.#rack = rack;
    this.input = new GainNode(context);
    this.#fader = new GainNode(context);
    this.#compressor = new DynamicsCompressorNode(context);
    this.#limiter = new DynamicsCompressorNode(context);
    this.output = new AnalyserNode(context, { fftSize: METER_WINDOW });
    rack.attach(context, 'master', this.input).connect(this.#fader);
    this.#fader.connect(this.#compressor).connect(this.#limiter).connect(this.output);
  }

  /** Seconds from its input to its output. */
  get latency(): number {
    return this.#rack.latency('master') + 2 * compressorLatency(this.#context);
  }

  apply({ mute, fader, compressor, limiter }: AudioMaster): void {
    const context = this.#context;
    glide(context, this.#fader.gain, mute ? 0 : fader, 0.02);
    glide(context, this.#compressor.threshold, compressor.bypass ? 0 : compressor.threshold, 0.02);
    glide(context, this.#compressor.ratio, compressor.bypass ? 1 : compressor.ratio, 0.02);
    glide(context, this.#compressor.attack, compressor.attack, 0.02);
    glide(context, this.#compressor.release, Math.min(compressor.release, LONGEST_RELEASE), 0.02);
    glide(context, this.#limiter.threshold, limiter.enabled ? limiter.threshold : 0, 0.01);
    glide(context, this.#limiter.ratio, limiter.enabled ? 20 : 1, 0.01);
    glide(context, this.#limiter.release, Math.min(limiter.release, LONGEST_RELEASE), 0.01);
  }

  close(): void {
    this.output.disconnect();
    this.#rack.detach('master');
  }
}
