import { loadWorklet } from '../../audio/worklet-loader.ts';
import type { BuiltinRack } from '../engine/builtin-rack.ts';
import type { BuiltinInsert } from '../model/builtin-insert.ts';
import { rackOf } from './rack.ts';

export const RATE = 48_000;

/** A sample for each moment, in seconds. */
export type Sound = (time: number) => number;
export type Heard = { readonly left: Float32Array; readonly right: Float32Array; readonly rack: BuiltinRack };

export type Rendering = {
  /** One for a mono source. */
  readonly sound: Sound | readonly [left: Sound, right: Sound];
  readonly seconds?: number;
  readonly rate?: number;
  /** Where the processors' scripts come from: `npm run build` by default. */
  readonly scripts?: (path: string) => string;
  /** Done at these moments, while the rendering stands still. */
  readonly steps?: readonly (readonly [time: number, step: (rack: BuiltinRack) => unknown])[];
};

export function offlineContext(seconds: number, rate = RATE, scripts = (path: string) => `/build/ui${path}`) {
  const context = new OfflineAudioContext(2, Math.round(seconds * rate), rate);
  const addModule = context.audioWorklet.addModule.bind(context.audioWorklet);
  context.audioWorklet.addModule = (path) => addModule(scripts(String(path)));
  return context;
}

/** The processors have come or failed to, and the racks know it. */
export async function whenLoaded(context: BaseAudioContext): Promise<void> {
  await Promise.allSettled(['studio-dynamics', 'studio-restoration'].map((name) => loadWorklet(context, name)));
  await aMoment();
}

/** What the chain makes of a sound on the strip `voice`. */
export async function render(chain: readonly BuiltinInsert[], rendering: Rendering): Promise<Heard> {
  const { sound, seconds = 1, rate = RATE, scripts, steps = [] } = rendering;
  const context = offlineContext(seconds, rate, scripts);
  const { length } = context;

  const sides = [sound].flat();
  const buffer = context.createBuffer(sides.length, length, rate);
  for (const [channel, side] of sides.entries()) {
    buffer.copyToChannel(
      new Float32Array(length).map((_, frame) => side(frame / rate)),
      channel,
    );
  }
  const source = new AudioBufferSourceNode(context, { buffer });
  const rack = rackOf({ voice: chain });
  rack.attach(context, 'voice', source).connect(context.destination);
  await whenLoaded(context);

  const stepped = steps.map(async ([time, step]) => {
    await context.suspend(time);
    try {
      await step(rack);
      await aMoment();
    } finally {
      void context.resume();
    }
  });
  source.start();
  const [rendered] = await Promise.all([context.startRendering(), ...stepped]);
  return { left: rendered.getChannelData(0), right: rendered.getChannelData(1), rack };
}

/** Lets the page hear what the audio thread has said. */
const aMoment = () => new Promise((resolve) => setTimeout(resolve));

export const tone =
  (hertz: number, level = 0.25): Sound =>
  (time) =>
    level * Math.sin(2 * Math.PI * hertz * time);
export const silence: Sound = () => 0;
/** One sample, at a tenth of a second. */
export const click: Sound = (time) => (time === 0.1 ? 0.25 : 0);

export function hiss(level: number): Sound {
  let state = 1;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return level * (state / 2 ** 30 - 1);
  };
}

export const between = (samples: Float32Array, from: number, to: number, rate = RATE): Float32Array =>
  samples.subarray(Math.round(from * rate), Math.round(to * rate));

export const peak = (samples: Float32Array): number =>
  samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);

export const rms = (samples: Float32Array): number =>
  Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);

export const loudestFrame = (samples: Float32Array): number => samples.map(Math.abs).indexOf(peak(samples));

/** The level of one frequency in them. */
export function levelAt(samples: Float32Array, hertz: number): number {
  const along = (wave: (angle: number) => number) =>
    samples.reduce((sum, sample, frame) => sum + sample * wave((2 * Math.PI * hertz * frame) / RATE), 0);
  return (2 * Math.hypot(along(Math.sin), along(Math.cos))) / samples.length;
}
