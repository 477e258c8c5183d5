import type { EffectValues } from './builtin-insert.ts';

/** The browser's names for them, in the order of their codes. */
export const eqShapes = ['peaking', 'lowshelf', 'highshelf', 'highpass', 'lowpass', 'notch', 'bandpass'] as const;

export const MOST_BANDS = 24;

/** One band of an equaliser. A channel's own has neither `slope` nor `channel`. */
export type StudioBand = {
  readonly id: string;
  readonly enabled: boolean;
  readonly type: (typeof eqShapes)[number];
  readonly frequency: number;
  readonly gain: number;
  readonly q: number;
  /** Of a cut: so many filters behind each other, of 12 dB an octave each. */
  readonly slope?: number;
  /** Stereo, left, right, mid or side, from 0. */
  readonly channel?: number;
};

export const isCut = ({ type }: Pick<StudioBand, 'type'>): boolean => type === 'highpass' || type === 'lowpass';
export const stagesOf = (band: Pick<StudioBand, 'type' | 'slope'>): number => (isCut(band) ? (band.slope ?? 1) : 1);

// biome-ignore lint/suspicious/noApproximativeNumericConstant: stored inserts hold the three digits
export const USUAL_Q = 0.707;

const prefixOf = (index: number): string => (index === 0 ? '' : `b${index + 1}_`);

export function eqBand(values: EffectValues, index: number): Required<StudioBand> {
  const read = (key: string) => values[prefixOf(index) + key];
  return {
    id: `band-${index + 1}`,
    enabled: Boolean(read('enabled')),
    type: eqShapes[read('type') ?? 0] ?? 'peaking',
    frequency: read('frequency') ?? 1000,
    gain: read('gain') ?? 0,
    q: read('q') ?? USUAL_Q,
    slope: read('slope') ?? 1,
    channel: read('channel') ?? 0,
  };
}

export const eqBands = (values: EffectValues): readonly StudioBand[] =>
  Array.from({ length: MOST_BANDS }, (_, index) => eqBand(values, index));

/** The way back: the bands as an insert keeps them. */
export const bandValues = (bands: readonly StudioBand[]): EffectValues =>
  Object.fromEntries(
    bands.flatMap(({ enabled, type, frequency, gain, q, slope = 1, channel = 0 }, index) =>
      Object.entries({
        enabled: Number(enabled),
        frequency,
        gain,
        q,
        type: eqShapes.indexOf(type),
        slope,
        channel,
      }).map(([key, value]) => [prefixOf(index) + key, value]),
    ),
  );

/** With one more band at work: the first that is off, else a new one. Nothing when all 24 are. */
export function withBandAdded(
  bands: readonly StudioBand[],
  place: Pick<StudioBand, 'frequency' | 'gain'>,
  newId: () => string,
): { readonly bands: readonly StudioBand[]; readonly index: number } | undefined {
  const bell = { ...place, enabled: true, type: 'peaking', q: USUAL_Q } as const;
  const index = bands.findIndex(({ enabled }) => !enabled);
  if (index >= 0) return { bands: bands.map((band, at) => (at === index ? { ...band, ...bell } : band)), index };
  return bands.length < MOST_BANDS ? { bands: [...bands, { id: newId(), ...bell }], index: bands.length } : undefined;
}
