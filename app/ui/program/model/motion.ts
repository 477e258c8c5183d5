import { labelsOf } from '../../../shared/labels-of.ts';
import type { Filter } from './filter.ts';

/** What a motion adds to a layer at one moment. Shifts are shares of the layer's size. */
export type Moved = {
  readonly across?: number;
  readonly down?: number;
  readonly scale?: number;
  readonly turn?: number;
  readonly turnAround?: number;
  readonly fade?: Fade;
  /** The share of a title that has been typed. */
  readonly typed?: number;
};

/**
 * A picture on its way from one look to another. A painted one has both ready and blends them: to filter it anew with
 * each frame takes a computer without a graphics processor most of its time.
 */
export type Fade = { readonly from: FadeEnd; readonly to: FadeEnd; readonly share: number };
type FadeEnd = { readonly filters: readonly Filter[]; readonly opacity: number };

/** How strongly both ends of a fade show. Where only the light changes, the first stays whole beneath the second. */
export function fadeOpacities({ from, to, share }: Fade): readonly [from: number, to: number] {
  return [from.opacity === 1 ? 1 : from.opacity * (1 - share), to.opacity * share];
}

/** Letters are never blurred without a sharp edge in them: they are read at any moment. */
export const fadeOfWords = (fade: Fade): Fade =>
  fade.from.opacity < 1 ? { ...fade, share: between(0.4, 1, fade.share) } : fade;

/** The eye tells no finer ones, and each is a blending. */
const FADE_STEPS = 32;

export const steppedFade = (fade: Fade): Fade => ({ ...fade, share: Math.round(fade.share * FADE_STEPS) / FADE_STEPS });

/** One filter in place of two pictures. Both ends name the same ones, or the last has none. */
export function fadeFilters({ from, to, share }: Fade): readonly Filter[] {
  return from.filters.map((filter, index) => {
    if (filter[0] === 'drop-shadow') return filter;
    const [name, amount] = filter;
    const end = to.filters[index]?.[1] ?? (name === 'blur' ? 0 : 1);
    return [name, between(amount, end, share)];
  });
}

const lit = (brightness: number, saturation = 1): FadeEnd => ({
  filters: [
    ['brightness', brightness],
    ['saturate', saturation],
  ],
  opacity: 1,
});

/** 0 to 1 in each period, again and again. */
export const restarting = (seconds: number, period: number): number => (seconds / period) % 1;
/** Slow at both ends. */
export const eased = (share: number): number => (1 - Math.cos(Math.PI * share)) / 2;
/** 0 to 1 in a period, and back in the next. */
export const swinging = (seconds: number, period: number): number => {
  const share = (seconds / period) % 2;
  return share > 1 ? 2 - share : share;
};
export const between = (from: number, to: number, share: number): number => from + (to - from) * share;

type MotionTraits = {
  readonly label: string;
  /** A function of time alone, so that all windows and the stream move in step. */
  readonly at: (seconds: number) => Moved;
  /** How much larger a background is made, so that its motion never shows an edge. Absent: not at all. */
  readonly room?: number;
};

/** Every motion, by its stored name, in the order in which they are offered. */
const table = {
  none: { label: 'No Motion', at: () => ({}) },
  fade: {
    label: 'Fade',
    at: (seconds) => ({ fade: { from: lit(0.75), to: lit(1.25), share: eased(swinging(seconds, 2.2)) } }),
  },
  slide: {
    label: 'Slide',
    at: (seconds) => ({ across: between(-0.02, 0.02, eased(swinging(seconds, 3.6))) }),
    room: 1.04,
  },
  zoom: { label: 'Zoom', at: (seconds) => ({ scale: between(1, 1.035, eased(swinging(seconds, 5))) }) },
  crawl: { label: 'Crawl', at: (seconds) => ({ across: between(0.14, -0.14, restarting(seconds, 8)) }), room: 1.28 },
  rotate: { label: 'Rotate', at: (seconds) => ({ turn: 360 * restarting(seconds, 4.8) }), room: 2.04 },
  'flip-3d': {
    label: '3D Flip',
    at: (seconds) => ({ turnAround: 180 * eased(1 - Math.abs(1 - 2 * restarting(seconds, 4.4))) }),
  },
  pulse: {
    label: 'Pulse',
    at: (seconds) => ({ scale: between(0.96, 1.04, eased(swinging(seconds, 1.8))) }),
    room: 1.05,
  },
  orbit: {
    label: 'Orbit',
    at: (seconds) => {
      const share = eased(1 - Math.abs(1 - 2 * restarting(seconds, 5.6)));
      return { across: between(-0.02, 0.02, share), down: between(-0.01, 0.01, share) };
    },
    room: 1.04,
  },
  typewriter: { label: 'Typewriter', at: (seconds) => ({ typed: Math.floor(28 * swinging(seconds, 4)) / 28 }) },
  bounce: {
    label: 'Bounce',
    at: (seconds) => ({ down: between(0, -0.04, eased(swinging(seconds, 1.6))) }),
    room: 1.08,
  },
  shimmer: {
    label: 'Shimmer',
    at: (seconds) => ({
      fade: { from: lit(0.9), to: lit(1.45, 1.3), share: 1 - Math.abs(1 - 2 * restarting(seconds, 2.4)) },
    }),
  },
  'blur-in': {
    label: 'Blur In',
    at: (seconds) => ({
      fade: {
        from: { filters: [['blur', 5]], opacity: 0.55 },
        to: { filters: [], opacity: 1 },
        share: eased(swinging(seconds, 2.8)),
      },
    }),
  },
  'ken-burns': {
    label: 'Ken Burns',
    at: (seconds) => {
      const share = eased(swinging(seconds, 6));
      return { across: between(-0.01, 0.01, share), down: between(-0.01, 0.01, share), scale: between(1, 1.08, share) };
    },
    room: 1.02,
  },
} satisfies Readonly<Record<string, MotionTraits>>;

export type Motion = keyof typeof table;

export const motions: Readonly<Record<Motion, MotionTraits>> = table;

export const motionLabels = labelsOf(motions);

const isMotion = (name: string): name is Motion => Object.hasOwn(table, name);

/** Files bring any name: what isn't known doesn't move. */
export const motionOf = (name: string): MotionTraits => motions[isMotion(name) ? name : 'none'];
