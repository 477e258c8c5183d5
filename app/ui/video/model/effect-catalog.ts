/*
 * Holds the effects for the master picture with their labels, categories and parameters. The label
 * table is the source of both the kind type and the flat catalog, which the guard and the label
 * look-up search. The parameter table is keyed by the same type, so a kind added to the labels
 * does not compile until it has parameters. An effect may carry values for some parameters or
 * none; masterEffectParamValue then falls back on the defaults given here.
 */
import type { MasterEffectItem } from '../../program/model/effects.ts';

/**
 * The order of the keys carries over to the categories and the catalog, so moving a line here
 * moves its entry there.
 */
const labelsByCategory = {
  Color: {
    mono: 'Black & white',
    sepia: 'Sepia',
    vivid: 'Vivid color',
    muted: 'Muted color',
    exposure: 'Exposure lift',
    contrast: 'Deep contrast',
    invert: 'Invert',
    hue: 'Hue rotate',
    duotone: 'Duotone',
    noir: 'Noir',
    warm: 'Warm wash',
    cool: 'Cool wash',
    fade: 'Faded film',
  },
  Detail: {
    blur: 'Soft focus',
    glow: 'Bloom glow',
    sharpen: 'Sharpen',
    edges: 'Edge glow',
    emboss: 'Emboss',
    posterize: 'Posterize',
    threshold: 'Graphic threshold',
  },
  'Glitch & motion': {
    rgb: 'RGB split',
    glitch: 'Digital glitch',
    shake: 'Camera shake',
    ripple: 'Water ripple',
    wave: 'Heat wave',
    grain: 'Film grain',
    scanlines: 'Scanlines',
  },
  Light: {
    vignette: 'Vignette',
    spotlight: 'Spotlight',
    sweep: 'Moving light',
    pulse: 'Soft light pulse',
    prism: 'Prismatic light',
  },
} as const;

type Labels = typeof labelsByCategory;
/**
 * Swaps each category for the union of its kinds, then joins them. A plain keyof on the union of
 * the inner objects would keep only keys they share, and they share none.
 */
export type MasterEffectKind = { [Category in keyof Labels]: keyof Labels[Category] }[keyof Labels];

export const masterEffectCategories = Object.keys(labelsByCategory);

/**
 * Object.entries gives keys as plain strings; the cast holds because they come from the table that
 * defines the type.
 */
export const masterEffectCatalog = Object.entries(labelsByCategory).flatMap(([category, labels]) =>
  Object.entries(labels).map(([kind, label]) => ({ kind: kind as MasterEffectKind, label, category })),
);

/**
 * Searching the entries, rather than asking `in` of an object, keeps inherited names such as
 * `toString` out.
 */
export const isMasterEffectKind = (value: unknown): value is MasterEffectKind =>
  masterEffectCatalog.some(({ kind }) => kind === value);

export const masterEffectLabel = (kind: MasterEffectKind): string =>
  masterEffectCatalog.find((entry) => entry.kind === kind)?.label ?? kind;

type Kinds = readonly MasterEffectKind[];

/**
 * The kinds whose recipes in `effect-filter.ts` read the phase. Nothing derives this list or the
 * next two from the recipes, so they have to be changed together.
 */
export const animatedKinds: Kinds = ['glitch', 'shake', 'ripple', 'wave', 'sweep', 'pulse', 'prism'];
/**
 * Their recipes read the effect's own colour.
 */
export const tintedKinds: Kinds = ['duotone', 'spotlight', 'sweep'];
/**
 * Their recipes hang a lamp at the parameters `x` and `y`.
 */
export const aimedKinds: Kinds = ['spotlight', 'vignette', 'sweep'];
/** Half of these is no look of its own. */
const wholeKinds: Kinds = ['mono', 'invert', 'threshold', 'posterize'];

/**
 * Leaves `params` out, so a new effect reads the default of each parameter: a new blur has amount
 * 0.5 and radius 5.
 */
export function newMasterEffect(kind: MasterEffectKind, id: string): MasterEffectItem {
  return { id, kind, enabled: true, amount: wholeKinds.includes(kind) ? 1 : 0.5, speed: 0.5, color: '#c8dcff' };
}

export type MasterEffectParameter = {
  readonly key: string;
  readonly label: string;
  readonly min: number;
  readonly max: number;
  readonly default: number;
  /** With a step of 1 it is a whole number. */
  readonly step: number;
  readonly percent: boolean;
};

/**
 * The fifth argument is called `usual` because `default` is a reserved word.
 */
function range(
  key: string,
  label: string,
  min: number,
  max: number,
  usual: number,
  step = 0.01,
): MasterEffectParameter {
  return { key, label, min, max, default: usual, step, percent: false };
}

/**
 * The upper bound is 1. `percent` must come after the spread, which would otherwise set it back to
 * false.
 */
const share = (key: string, label: string, usual: number, min = 0) => ({
  ...range(key, label, min, 1, usual),
  percent: true,
});
const angle = (label: string, usual = 0) => range('angle', label, 0, 360, usual, 1);
const seed = range('seed', 'Pattern seed', 1, 100, 4, 1);

/**
 * Green starts at 1, so the tint comes from red against blue: 1.1 and 0.85 lean to red.
 */
const gains = (red: number, blue: number) => [
  range('red', 'Red gain', 0, 2, red),
  range('green', 'Green gain', 0, 2, 1),
  range('blue', 'Blue gain', 0, 2, blue),
];

/**
 * The radius becomes the height of a lamp, and its minimum of 0.03 keeps the lamp off the picture.
 */
const light = (radius: number, brightness: number) => [
  share('x', 'Focus X', 0.5),
  share('y', 'Focus Y', 0.5),
  share('radius', 'Light spread', radius, 0.03),
  range('brightness', 'Light level', 0, 3, brightness),
];

/**
 * The recipes ask for these keys as plain strings. A key renamed here alone still compiles, but
 * its recipe then reads 0.
 */
export const masterEffectParameters: Readonly<Record<MasterEffectKind, readonly MasterEffectParameter[]>> = {
  mono: [
    range('red', 'Red luminance', 0, 1, 0.2126),
    range('green', 'Green luminance', 0, 1, 0.7152),
    range('blue', 'Blue luminance', 0, 1, 0.0722),
  ],
  sepia: [range('red', 'Red tone', 0, 2, 1), range('blue', 'Blue tone', 0, 2, 1)],
  vivid: [range('saturation', 'Saturation', 0, 4, 2.2)],
  muted: [range('saturation', 'Saturation', 0, 4, 0.2)],
  exposure: [range('gain', 'Exposure gain', 0, 4, 1.7), range('lift', 'Black lift', -0.5, 0.5, 0)],
  contrast: [range('contrast', 'Contrast', 0, 4, 1.8), range('pivot', 'Contrast pivot', 0, 1, 0.5)],
  invert: [share('red', 'Invert red', 1), share('green', 'Invert green', 1), share('blue', 'Invert blue', 1)],
  hue: [angle('Hue angle', 150)],
  duotone: [range('low', 'Shadow level', 0, 1, 0.12), range('high', 'Highlight level', 0, 2, 1)],
  noir: [range('contrast', 'Contrast', 0, 4, 1.7), range('lift', 'Black lift', -0.5, 0.5, -0.25)],
  warm: gains(1.1, 0.85),
  cool: gains(0.85, 1.12),
  fade: [range('contrast', 'Contrast', 0, 2, 0.78), range('lift', 'Black lift', 0, 0.5, 0.14)],
  blur: [range('radius', 'Blur radius', 0, 30, 5, 1)],
  glow: [range('radius', 'Glow radius', 0, 40, 9, 1)],
  sharpen: [range('detail', 'Detail', 0, 3, 1)],
  edges: [range('detail', 'Edge detail', 0, 3, 1)],
  emboss: [
    angle('Light direction', 45),
    range('detail', 'Relief depth', 0, 3, 1),
    range('bias', 'Relief brightness', 0, 1, 0.5),
  ],
  posterize: [range('levels', 'Color levels', 2, 16, 6, 1)],
  threshold: [share('cutoff', 'Threshold', 0.5)],
  rgb: [range('distance', 'Channel distance', 0, 40, 7, 1), angle('Split direction')],
  prism: [
    range('distance', 'Channel distance', 0, 20, 3, 1),
    range('amplitude', 'Travel', 0, 20, 3, 1),
    angle('Split direction'),
  ],
  glitch: [
    range('amplitude', 'Displacement', 0, 100, 24, 1),
    range('frequency', 'Noise density', 0.005, 0.2, 0.08, 0.005),
    range('rate', 'Pattern changes', 1, 20, 5, 1),
  ],
  ripple: [
    range('amplitude', 'Displacement', 0, 60, 8, 1),
    range('frequency', 'Ripple density', 0.005, 0.1, 0.018, 0.001),
  ],
  wave: [
    range('amplitude', 'Displacement', 0, 80, 13, 1),
    range('frequency', 'Wave density', 0.005, 0.1, 0.012, 0.001),
  ],
  shake: [
    range('horizontal', 'Horizontal travel', 0, 40, 7, 1),
    range('vertical', 'Vertical travel', 0, 40, 4, 1),
    range('rateX', 'Horizontal rate', 1, 40, 19, 1),
    range('rateY', 'Vertical rate', 1, 40, 23, 1),
  ],
  grain: [range('density', 'Grain density', 0.05, 1, 0.7), range('noise', 'Grain level', 0, 0.8, 0.2), seed],
  scanlines: [range('density', 'Line density', 0.02, 1, 0.35), range('noise', 'Line level', 0, 0.8, 0.2), seed],
  vignette: light(0.3, 1.65),
  spotlight: light(0.22, 1.3),
  sweep: [...light(0.22, 1.3), range('travel', 'Travel width', 0, 0.5, 0.4), angle('Travel direction')],
  pulse: [
    range('level', 'Base light', 0, 2, 1.1),
    range('amplitude', 'Pulse depth', 0, 1, 0.16),
    range('rate', 'Pulse rate', 0.1, 8, 2, 0.1),
  ],
};

/**
 * Takes the effect's own value, then the default, then 0. A stored 0 counts as a value, since `??`
 * passes over only null and undefined. Values are not held to min and max here.
 */
export function masterEffectParamValue({ kind, params }: MasterEffectItem, key: string): number {
  return params?.[key] ?? masterEffectParameters[kind].find((parameter) => parameter.key === key)?.default ?? 0;
}
