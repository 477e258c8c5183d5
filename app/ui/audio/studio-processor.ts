// What the page and the two studio processors say to each other, and what both processors do with a block.
import type { EffectValues, NoiseProfile } from '../effects/model/builtin-insert.ts';
import type { EffectKind } from '../effects/model/effect-catalog.ts';

export type StudioProcessorOptions<Kind extends EffectKind = EffectKind> = {
  readonly kind: Kind;
  readonly values: EffectValues;
  readonly profile?: NoiseProfile;
};

export type DenoiseAction = 'learn' | 'cancel' | 'clear';

export type StudioProcessorCommand = {
  /** Nothing else ends a processor: one that is only disconnected runs on. */
  readonly stop?: true;
  readonly values?: EffectValues;
  /** `null` forgets what was learnt. */
  readonly profile?: NoiseProfile | null;
  readonly action?: DenoiseAction;
};

export type RestorationTelemetry = {
  /** 0 without a voice. */
  readonly hz: number;
  readonly targetHz: number;
  readonly confidence: number;
  readonly cents: number;
  /** Frames that are still to be listened to. */
  readonly learning: number;
  readonly learned: boolean;
};

export type StudioProcessorReport = {
  /** dB, 0 or more. */
  readonly reduction?: number;
  readonly telemetry?: RestorationTelemetry;
  readonly profile?: NoiseProfile | null;
};

export type Pair = [left: number, right: number];

/** Nothing is allocated on the audio thread: `sample` answers with the same pair each time. */
export type StereoEffect = {
  /** dB, 0 or more. */
  readonly reduction: number;
  /** Takes other settings, and keeps what it has heard. */
  configure(values: EffectValues): void;
  sample(left: number, right: number): Readonly<Pair>;
};

/** A single NaN would stay in a filter for good. */
export const finite = (sample: number): number => (Number.isFinite(sample) ? sample : 0);

/** How much of its distance a follower keeps with each sample. */
export const keeping = (rate: number, seconds: number): number => Math.exp(-1 / (rate * seconds));

/** A mono input feeds both sides. */
export function processBlock(effect: StereoEffect, input: Float32Array[] = [], output: Float32Array[] = []): void {
  const [left, right = left] = input;
  const frames = output[0]?.length ?? 0;
  for (let frame = 0; frame < frames; frame++) {
    const pair = effect.sample(finite(left?.[frame] ?? 0), finite(right?.[frame] ?? 0));
    for (let channel = 0; channel < output.length; channel++) {
      const samples = output[channel];
      if (samples) samples[frame] = finite(channel === 0 ? pair[0] : pair[1]);
    }
  }
}
