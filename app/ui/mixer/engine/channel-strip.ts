import { dbToGain } from '../../../shared/decibels.ts';
import { sameContent } from '../../../shared/keep.ts';
import { meterAnalyser } from '../../audio/analyser-level.ts';
import type { SeamlessDelay } from '../../audio/seamless-delay.ts';
import { CoreChain } from '../../effects/engine/core-chain.ts';
import { type AudioChannel, widthOf } from '../model/channel.ts';
import { channelInserts } from '../model/core-inserts.ts';
import { QUIETEST_DB } from '../model/master.ts';
import { glide } from './glide.ts';
import type { InsertRack } from './insert-rack.ts';
import { METER_MS, peakDbOf } from './levels.ts';
import { pathDelay } from './paths.ts';
import { StripPanner } from './strip-panner.ts';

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
  /** Holds the live input back for what the channel receives from slower ones. */
  readonly wait: SeamlessDelay;
  /** A song switches the live input off here. */
  readonly liveInput: GainNode;
  /** Receives, takes and songs come in here. */
  readonly trim: GainNode;
  /** After EQ, dynamics and effects, before the fader. */
  readonly pan: AudioNode;
  readonly fader: GainNode;
  /** Open while the channel is on MON. */
  readonly monitor: GainNode;
  /** The fader as it is heard: 0 while the channel is unarmed, muted or silenced by a solo. */
  controlLevel = 0;

  readonly #context: BaseAudioContext;
  readonly #rack: InsertRack;
  readonly #inserts = channelInserts();
  readonly #shaping: CoreChain;
  readonly #meter: AnalyserNode;
  readonly #gate: CoreChain;
  readonly #stage: GainNode;
  readonly #panner: StripPanner;
  #channel: AudioChannel;
  #conditions: StripConditions | undefined;
  #groupLevel = 1;

  constructor(context: BaseAudioContext, channel: AudioChannel, rack: InsertRack, monitorSum: AudioNode) {
    this.#context = context;
    this.#channel = channel;
    this.#rack = rack;
    this.patch = new ChannelMergerNode(context, { numberOfInputs: 2 });
    this.liveInput = new GainNode(context);
    this.trim = new GainNode(context, { channelCountMode: 'explicit' });
    this.wait = pathDelay(this.patch, this.liveInput);
    this.liveInput.connect(this.trim);
    this.#shaping = new CoreChain(this.trim, this.#inserts.shaping(channel, false));
    this.#meter = meterAnalyser(context, METER_MS);
    this.#shaping.output.connect(this.#meter);
    this.#gate = new CoreChain(this.#shaping.output, this.#inserts.gate(channel));
    this.#stage = new GainNode(context, { channelCount: 2, channelCountMode: 'explicit' });
    this.#panner = new StripPanner(rack.attach(context, channel.id, this.#gate.output.connect(this.#stage)));
    this.pan = this.#panner.output;
    this.fader = new GainNode(context);
    this.monitor = new GainNode(context);
    this.pan.connect(this.fader).connect(this.monitor).connect(monitorSum);
  }

  /** Muted, or without ARM: nowhere to be heard, also not before the fader. */
  get isOff(): boolean {
    return this.#channel.mute || !this.#channel.armed;
  }

  /** dBFS, after the compressor: also what a closed gate or fader keeps from the room. The largest since the last look. */
  get peak(): number {
    return this.#channel.armed ? peakDbOf(this.#meter) : QUIETEST_DB;
  }

  /** dB: the most that compressor or gate turn down. */
  get reduction(): number {
    return Math.max(this.#shaping.reduction, this.#gate.reduction);
  }

  /** Linear: what its groups make of the channel's fader. */
  get groupLevel(): number {
    return this.#groupLevel;
  }

  /** It counts at MON, too. On the ways from here to buses and master, the routing applies it. */
  set groupLevel(level: number) {
    if (level === this.#groupLevel) return;
    this.#groupLevel = level;
    this.#applyMonitor();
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
    this.#shaping.set(this.#inserts.shaping(channel, eqBypass));
    this.#gate.set(this.#inserts.gate(channel));
    // A guest who is backstage ends here already: the fader alone would leave the sends before it open.
    this.#glide(this.#stage.gain, Number(!backstage), 0.018);
    this.#panner.set(channel.pan, widthOf(channel) === 1);
    this.#glide(this.fader.gain, backstage ? 0 : this.controlLevel * dbToGain(compressor.makeupGain), 0.018);
    this.#applyMonitor();
  }

  close(): void {
    this.wait.close();
    for (const node of [this.patch, this.liveInput, this.trim, this.pan, this.fader, this.monitor]) node.disconnect();
    this.#rack.detach(this.#channel.id);
    this.#gate.close();
    this.#shaping.close();
  }

  #applyMonitor(): void {
    const { armed, monitor } = this.#channel;
    this.#glide(this.monitor.gain, armed && monitor ? this.#groupLevel : 0, 0.018);
  }

  #glide(param: AudioParam, value: number, seconds: number): void {
    glide(this.#context, param, value, seconds);
  }
}
