import { clamp } from '../../../shared/clamp.ts';
import { dbToGain } from '../../../shared/decibels.ts';
import { remembered } from '../../../shared/keep.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { meterAnalyser } from '../../audio/analyser-level.ts';
import { SeamlessDelay } from '../../audio/seamless-delay.ts';
import { CoreChain } from '../../effects/engine/core-chain.ts';
import { peakDbOf, type StereoLevels, silentLevels } from '../../mixer/engine/levels.ts';
import { asMetered, coreInsert } from '../../mixer/model/core-inserts.ts';
import { isLiveTrack } from '../../shell/engine/live-track.ts';
import { defaultStreamAudioSettings, LONGEST_DELAY_MS, type StreamAudioSettings } from '../model/stream-audio.ts';

/** Seconds: no setting jumps. */
const RAMP = 0.02;
/** Seconds in which a source that was just connected still stutters, while its buffer fills. */
const RUN_UP = 0.3;

/** How often the stream's meters are read. */
export const STREAM_METER_MS = 100;

const compressorOf = remembered(({ compressorEnabled, thresholdDb, ratio }: StreamAudioSettings) => [
  coreInsert('studio-compressor', !compressorEnabled, {
    ...{ threshold: clamp(thresholdDb, -60, 0), ratio: clamp(ratio, 1, 12), knee: 12, attack: 0.01, release: 0.15 },
    ...asMetered,
  }),
]);

/** The stream's sound on its way out. Its output stays the same stream whatever feeds it, so a source can change on air. */
export type StreamAudioProcessor = {
  readonly context: AudioContext;
  readonly input: GainNode;
  /** Send to and return from the stereo rack, both closed until it opens them, and the dry way past it. */
  readonly insertInput: GainNode;
  readonly insertOutput: GainNode;
  readonly insertBypass: GainNode;
  readonly eq: readonly [low: BiquadFilterNode, mid: BiquadFilterNode, high: BiquadFilterNode];
  readonly compressor: CoreChain;
  readonly gain: GainNode;
  readonly delay: SeamlessDelay;
  readonly destination: MediaStreamAudioDestinationNode;
  readonly analysers: readonly [left: AnalyserNode, right: AnalyserNode];
  source?: {
    readonly node: MediaStreamAudioSourceNode;
    readonly fader: GainNode;
    readonly tracks: readonly MediaStreamTrack[];
  };
};

export function createStreamAudioProcessor(context: AudioContext): StreamAudioProcessor {
  const band = (type: BiquadFilterType, frequency: number) =>
    new BiquadFilterNode(context, { type, frequency, Q: 0.7 });
  const eq = [band('lowshelf', 120), band('peaking', 1200), band('highshelf', 6500)] as const;
  const longest = LONGEST_DELAY_MS / 1000;
  const gain = new GainNode(context);
  const destination = context.createMediaStreamDestination();
  const processor: StreamAudioProcessor = {
    context,
    input: new GainNode(context, { channelCount: 2, channelCountMode: 'explicit' }),
    insertInput: new GainNode(context, { gain: 0 }),
    insertOutput: new GainNode(context, { gain: 0 }),
    insertBypass: new GainNode(context),
    eq,
    compressor: new CoreChain(eq[2], compressorOf(defaultStreamAudioSettings)),
    gain,
    delay: new SeamlessDelay(gain, destination, longest, longest),
    destination,
    analysers: [meterAnalyser(context, STREAM_METER_MS), meterAnalyser(context, STREAM_METER_MS)],
  };
  const { input, insertInput, insertOutput, insertBypass, compressor } = processor;
  input.connect(insertInput);
  insertOutput.connect(eq[0]);
  input.connect(insertBypass).connect(eq[0]).connect(eq[1]).connect(eq[2]);
  compressor.output.connect(gain);
  // The meters read what really goes out.
  const sides = context.createChannelSplitter(2);
  context.createMediaStreamSource(destination.stream).connect(sides);
  for (const [side, meter] of processor.analysers.entries()) sides.connect(meter, side);
  return processor;
}

export function applyStreamAudioSettings(processor: StreamAudioProcessor, settings: StreamAudioSettings): void {
  const { context, eq, compressor, gain, delay } = processor;
  const move = (parameter: AudioParam, value: number) => parameter.setTargetAtTime(value, context.currentTime, RAMP);
  const bandDb = (db: number) => (settings.eqEnabled ? clamp(db, -12, 12) : 0);
  delay.set(clamp(settings.delayMs || 0, 0, LONGEST_DELAY_MS) / 1000);
  compressor.set(compressorOf(settings));
  move(gain.gain, dbToGain(clamp(settings.levelDb, -60, 12)));
  move(eq[0].gain, bandDb(settings.lowDb));
  move(eq[1].gain, bandDb(settings.midDb));
  move(eq[2].gain, bandDb(settings.highDb));
}

/** A rack that is wanted gets sound at once; only when it is ready do its return and the dry way cross over. */
export function setStereoInsertMode(processor: StreamAudioProcessor, insertsOn: boolean, ready: boolean): void {
  const { context, insertInput, insertOutput, insertBypass } = processor;
  const isActive = insertsOn && ready;
  insertInput.gain.setTargetAtTime(Number(insertsOn), context.currentTime, 0.01);
  insertOutput.gain.setTargetAtTime(Number(isActive), context.currentTime, 0.015);
  insertBypass.gain.setTargetAtTime(Number(!isActive), context.currentTime, 0.015);
}

/** Whether it replaced the source. An old one that `playsOn` is heard until the new one runs, so there is no gap. */
export function setStreamAudioSource(processor: StreamAudioProcessor, stream: MediaStream, playsOn: boolean): boolean {
  const tracks = stream.getAudioTracks();
  refuseUnless(tracks.some(isLiveTrack), 'Selected audio input is not receiving a live audio track.');
  const { source, context, input } = processor;
  const hasSameTracks = source?.tracks.length === tracks.length && source.tracks.every((one) => tracks.includes(one));
  if (source?.node.mediaStream === stream && hasSameTracks) return false;
  const node = context.createMediaStreamSource(stream);
  const fader = new GainNode(context, { gain: 0 });
  node.connect(fader).connect(input);
  const at = context.currentTime + (playsOn && source?.tracks.some(isLiveTrack) ? RUN_UP : 0);
  fader.gain.setTargetAtTime(1, at, RAMP);
  if (source) {
    source.fader.gain.cancelScheduledValues(at).setTargetAtTime(0, at, RAMP);
    setTimeout(() => source.fader.disconnect(), 1000);
  }
  processor.source = { node, fader, tracks };
  return true;
}

export function readLevels({ source, analysers: [left, right] }: StreamAudioProcessor): StereoLevels {
  return source ? { left: peakDbOf(left), right: peakDbOf(right) } : silentLevels;
}
