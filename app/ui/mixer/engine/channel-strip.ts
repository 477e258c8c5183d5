import { dbToGain } from '../../../shared/decibels.ts';
import { sameContent } from '../../../shared/keep.ts';
import { type AudioChannel, widthOf } from '../model/channel.ts';
import { QUIETEST_DB } from '../model/master.ts';
import { glide } from './glide.ts';
import type { InsertRack } from './insert-rack.ts';
import { METER_WINDOW, peakDbOf, rmsDbOf } from './levels.ts';

const MOST_BANDS = 24;
/** The node's limit. The record may ask for more. */
export const LONGEST_RELEASE = 1;

/** Seconds for which every compressor node holds its sound back, also a bypassed one. */
export const compressorLatency = ({ sampleRate }: BaseAudioContext): number =>
  Math.floor(0.006 * sampleRate) / sampleRate;

/** What the rest of the mixer means for one channel. */
export type StripConditions = {
  readonly eqBypass: boolean;
  readonly silencedBySolo: boolean;
  /** It carries a guest who isn't on air. */
  readonly backstage: boolean;
};

/** The nodes of one channel. Those that others connect to stand in the order in which sound passes them. */
export class ChannelStrip {
  /** Input 0 is left, 1 right. */
  readonly patch: ChannelMergerNode;
  /** A song switches the live input off here. */
  readonly liveInput: GainNode;
  /** Receives, takes and songs come in here. */
  readonly trim: GainNode;
  /** After EQ, dynamics and effects, before the fader. */
  readonly pan: StereoPannerNode;
  readonly fader: GainNode;
  /** Open while the channel is on MON. */
  readonly monitor: GainNode;
  /** The fader as it is heard: 0 while the channel is unarmed, muted or silenced by a solo. */
  controlLevel = 0;

  readonly #context: BaseAudioContext;
  readonly #rack: InsertRack;
  readonly #hpf: BiquadFilterNode;
  readonly #eq: BiquadFilterNode[] = [];
  readonly #compressor: DynamicsCompressorNode;
  readonly #analyser: AnalyserNode;
  readonly #gate: GainNode;
  #channel: AudioChannel;
  #conditions: StripConditions | undefined;
  /** On the context's clock. */
  #gateHoldUntil = Number.NEGATIVE_INFINITY;

  constructor(context: BaseAudioContext, channel: AudioChannel, rack: InsertRack, monitorSum: AudioNode) {
    this.#context = context;
    this.#channel = channel;
    this.#rack = rack;
    this.patch = new ChannelMergerNode(context, { numberOfInputs: 2 });
    this.liveInput = new GainNode(context);
    this.trim = new GainNode(context, { channelCountMode: 'explicit' });
    this.#hpf = new BiquadFilterNode(context, { type: 'highpass', Q: 0.7 });
    this.#compressor = new DynamicsCompressorNode(context);
    this.#analyser = new AnalyserNode(context, { fftSize: METER_WINDOW });
    this.#gate = new GainNode(context);
    this.pan = new StereoPannerNode(context);
    this.fader = new GainNode(context);
    this.monitor = new GainNode(context);
    this.patch.connect(this.liveInput).connect(this.trim).connect(this.#hpf).connect(this.#compressor);
    this.#compressor.connect(this.#analyser).connect(this.#gate);
    rack.attach(context, channel.id, this.#gate).connect(this.pan);
    this.pan.connect(this.fader).connect(this.monitor).connect(monitorSum);
  }

  /** dBFS, after the compressor: also what a closed gate or fader keeps from the room. */
  get peak(): number {
    return this.#channel.armed ? peakDbOf(this.#analyser) : QUIETEST_DB;
  }

  apply(channel: AudioChannel, conditions: StripConditions): void {
    if (channel === this.#channel && sameContent(conditions, this.#conditions)) return;
    const { eqBypass, silencedBySolo, backstage } = conditions;
    const { armed, mute, compressor } = channel;
    this.#channel = channel;
    this.#conditions = conditions;
    this.controlLevel = armed && !mute && !silencedBySolo ? channel.fader : 0;
    if (this.trim.channelCount !== widthOf(channel)) this.trim.channelCount = widthOf(channel);
    this.#glide(this.trim.gain, channel.phase ? -channel.gain : channel.gain, 0.012);
    this.#applyEq(eqBypass);
    this.#applyCompressor();
    this.#moveGate();
    this.#glide(this.pan.pan, channel.pan, 0.015);
    this.#glide(this.fader.gain, backstage ? 0 : this.controlLevel * dbToGain(compressor.makeupGain), 0.018);
    this.#glide(this.monitor.gain, Number(armed && channel.monitor), 0.018);
  }

  /** Listens whether the gate has to open or close. */
  runGate(): void {
    const { armed, gate } = this.#channel;
    if (!armed || gate.bypass) return;
    if (rmsDbOf(this.#analyser) >= gate.threshold) this.#gateHoldUntil = this.#context.currentTime + gate.hold;
    this.#moveGate();
  }

  close(): void {
    for (const node of [this.patch, this.liveInput, this.trim, this.pan, this.fader, this.monitor]) node.disconnect();
    this.#rack.detach(this.#channel.id);
  }

  #applyEq(bypass: boolean): void {
    const bands = this.#channel.eq.slice(0, MOST_BANDS);
    this.#fitFilters(bands.length);
    this.#glide(this.#hpf.frequency, bypass ? 0 : this.#channel.hpf, 0.02);
    for (const [place, band] of bands.entries()) {
      const filter = this.#eq[place];
      if (!filter) continue;
      const isOn = band.enabled && !bypass;
      // A bell without gain is flat.
      const type = isOn ? band.type : 'peaking';
      if (filter.type !== type) filter.type = type;
      this.#glide(filter.frequency, band.frequency, 0.02);
      this.#glide(filter.gain, isOn ? band.gain : 0, 0.02);
      this.#glide(filter.Q, band.q, 0.02);
    }
  }

  /** Only the end of the row changes: the filters that stay ring on. */
  #fitFilters(count: number): void {
    const filters = this.#eq;
    if (filters.length === count) return;
    const last = () => filters.at(-1) ?? this.#hpf;
    for (const filter of filters.splice(count)) filter.disconnect();
    last().disconnect();
    while (filters.length < count) {
      const filter = new BiquadFilterNode(this.#context);
      last().connect(filter);
      filters.push(filter);
    }
    last().connect(this.#compressor);
  }

  #applyCompressor(): void {
    const { threshold, ratio, attack, release, knee, bypass } = this.#channel.compressor;
    const node = this.#compressor;
    this.#glide(node.threshold, bypass ? 0 : threshold, 0.015);
    this.#glide(node.ratio, bypass ? 1 : ratio, 0.015);
    this.#glide(node.attack, attack, 0.015);
    this.#glide(node.release, Math.min(release, LONGEST_RELEASE), 0.015);
    this.#glide(node.knee, knee, 0.015);
  }

  /** A guest who is backstage ends here already: the fader alone would leave the sends before it open. */
  #moveGate(): void {
    const { bypass, range, attack, release } = this.#channel.gate;
    const { gain } = this.#gate;
    if (this.#conditions?.backstage) this.#glide(gain, 0, 0.018);
    else if (bypass) this.#glide(gain, 1, 0.012);
    else if (this.#context.currentTime <= this.#gateHoldUntil) this.#glide(gain, 1, attack);
    else this.#glide(gain, range, release);
  }

  #glide(param: AudioParam, value: number, seconds: number): void {
    glide(this.#context, param, value, seconds);
  }
}
