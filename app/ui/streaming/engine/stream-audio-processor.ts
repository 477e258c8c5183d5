import { clamp } from '../../../shared/clamp.ts';
import { dbToGain } from '../../../shared/decibels.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { peakDbOf, type StereoLevels, silentLevels } from '../../mixer/engine/levels.ts';
import { isLiveTrack } from '../../shell/engine/live-track.ts';
import { LONGEST_DELAY_MS, type StreamAudioSettings } from '../model/stream-audio.ts';

/** Seconds: no setting jumps. */
const RAMP = 0.02;
/** Seconds in which a source that was just connected still stutters, while its buffer fills. */
const RUN_UP = 0.3;

/** The stream's sound on its way out. Its output stays the same stream whatever feeds it, so a source can change on air. */
export type StreamAudioProcessor = {
  readonly context: AudioContext;
  readonly input: GainNode;
  /** Send to and return from the stereo rack, both closed until it opens them, and the dry way past it. */
  readonly insertInput: GainNode;
  readonly insertOutput: GainNode;
  readonly insertBypass: GainNode;
  readonly eq: readonly [low: BiquadFilterNode, mid: BiquadFilterNode, high: BiquadFilterNode];
  readonly compressor: DynamicsCompressorNode;
  readonly gain: GainNode;
  readonly delay: DelayNode;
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
  const analyser = () => new AnalyserNode(context, { fftSize: 1024 });
  const processor: StreamAudioProcessor = {
    context,
    input: new GainNode(context, { channelCount: 2, channelCountMode: 'explicit' }),
    insertInput: new GainNode(context, { gain: 0 }),
    insertOutput: new GainNode(context, { gain: 0 }),
    insertBypass: new GainNode(context),
    eq: [band('lowshelf', 120), band('peaking', 1200), band('highshelf', 6500)],
    compressor: new DynamicsCompressorNode(context, { threshold: 0, ratio: 1, knee: 0, attack: 0.01, release: 0.15 }),
    gain: new GainNode(context),
    delay: new DelayNode(context, { maxDelayTime: LONGEST_DELAY_MS / 1000 }),
    destination: context.createMediaStreamDestination(),
    analysers: [analyser(), analyser()],
  };
  const { input, insertInput, insertOutput, insertBypass, eq, compressor, gain, delay, destination } = processor;
  input.connect(insertInput);
  insertOutput.connect(eq[0]);
  [insertBypass, ...eq, compressor, gain, delay, destination].reduce<AudioNode>((from, to) => from.connect(to), input);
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
  const compresses = settings.compressorEnabled;
  move(delay.delayTime, clamp(settings.delayMs || 0, 0, LONGEST_DELAY_MS) / 1000);
  move(gain.gain, dbToGain(clamp(settings.levelDb, -60, 12)));
  move(eq[0].gain, bandDb(settings.lowDb));
  move(eq[1].gain, bandDb(settings.midDb));
  move(eq[2].gain, bandDb(settings.highDb));
  move(compressor.threshold, compresses ? clamp(settings.thresholdDb, -60, 0) : 0);
  move(compressor.ratio, compresses ? clamp(settings.ratio, 1, 12) : 1);
  move(compressor.knee, compresses ? 12 : 0);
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
