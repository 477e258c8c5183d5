import { mixHexColors, withOpacity } from '../../../shared/hex-color.ts';
import { effectCategorySlug } from '../../library/model/layer-effects.ts';
import type { Filter } from '../model/filter.ts';
import type { Size } from '../model/layer-media.ts';
import { between, eased, restarting, swinging } from '../model/motion.ts';
import type { LayerPart, Painted } from './scene-layer.ts';

/** What some effects do to the picture of the layer itself. */
export function effectFilters(effect: string, color: string): readonly Filter[] {
  switch (effect) {
    case 'glow':
      return [['drop-shadow', 0, 0, 18, withOpacity(mixHexColors(color, '#ffffff', 0.3), 0.7)]];
    case 'shadow':
      return [['drop-shadow', 0, 14, 18, '#000000b3']];
    case 'blur':
      return [
        ['blur', 0.7],
        ['saturate', 1.25],
      ];
    case 'neon':
      return [
        ['drop-shadow', 0, 0, 7, color],
        ['drop-shadow', 0, 0, 20, color],
        ['drop-shadow', 0, 0, 42, color],
      ];
    case 'outline':
      return [
        ['drop-shadow', 2, 0, 0, '#000000'],
        ['drop-shadow', -2, 0, 0, '#000000'],
        ['drop-shadow', 0, 2, 0, '#000000'],
        ['drop-shadow', 0, -2, 0, '#000000'],
      ];
    case 'emboss':
      return [
        ['drop-shadow', 1, 1, 0, '#ffffffa6'],
        ['drop-shadow', -2, -2, 0, '#000000a6'],
      ];
    case 'duotone':
      return [
        ['contrast', 1.35],
        ['saturate', 0.65],
        ['sepia', 0.35],
        ['hue-rotate', 12],
      ];
    case 'invert':
      return [['invert', 1]];
    case 'sepia':
      return [
        ['sepia', 0.86],
        ['saturate', 1.2],
      ];
    default:
      return [];
  }
}

/** A light that covers the layer, and how it moves. Shifts are shares of the layer's size. */
type Sweep = {
  readonly across?: number;
  readonly down?: number;
  readonly turn?: number;
  readonly scale?: number;
  readonly opacity?: number;
};

type Particle = {
  readonly look: 'disc' | 'drop' | 'square';
  readonly size: Size;
  readonly opacity: number;
  /** How far it travels upwards, as a share of the layer's height; downwards when negative. */
  readonly rise: number;
  readonly drift: number;
  readonly grow: readonly [number, number];
  readonly spin: number;
  /** Without one the particle takes the light of the layer. */
  readonly color?: string;
};

type Overlay = { readonly sweep?: (seconds: number) => Sweep; readonly particle: Particle };

const usual: Particle = {
  look: 'disc',
  size: { width: 12, height: 12 },
  opacity: 0.54,
  rise: 0.18,
  drift: 18,
  grow: [1, 1],
  spin: 0,
};
const sized = (side: number, more: Partial<Particle> = {}): Particle => ({
  ...usual,
  size: { width: side, height: side },
  ...more,
});

const pulse =
  (period: number, from: number) =>
  (seconds: number): Sweep => ({
    opacity: between(from, 1, eased(1 - Math.abs(1 - 2 * restarting(seconds, period)))),
  });

/** What hovers over a layer, by the group that its effect belongs to. */
const overlays: Readonly<Record<string, Overlay>> = {
  'atmospheric-effects': {
    sweep: () => ({}),
    particle: sized(5, { opacity: 0.34, drift: 60, grow: [0.72, 1.2] }),
  },
  'light-effects': {
    sweep: (seconds) => {
      const share = eased(swinging(seconds, 3.2));
      return { across: between(-0.12, 0.12, share), opacity: between(0.65, 1, share) };
    },
    particle: sized(18, { opacity: 0.28 }),
  },
  'particle-effects': { particle: sized(7) },
  'energy-effects': { sweep: pulse(1.2, 0.46), particle: sized(12) },
  'water-effects': {
    sweep: (seconds) => ({ scale: between(1, 1.16, restarting(seconds, 3)) }),
    particle: {
      ...usual,
      look: 'drop',
      size: { width: 9, height: 18 },
      opacity: 0.42,
      rise: -0.3,
      drift: 8,
      color: '#cfe4ff',
    },
  },
  'fire-effects': {
    sweep: (seconds) => ({ opacity: between(0.68, 0.92, eased(swinging(seconds, 1.4))) }),
    particle: { ...usual, size: { width: 6, height: 16 }, rise: 0.3, grow: [0.7, 1.3], color: '#ffc15a' },
  },
  'abstract-motion': { sweep: (seconds) => ({ turn: 360 * restarting(seconds, 8) }), particle: usual },
  'geometric-motion': {
    sweep: pulse(5, 0.5),
    particle: sized(24, { look: 'square', spin: 360 }),
  },
  'sci-fi': { sweep: pulse(1.6, 0.5), particle: sized(8) },
  nature: { sweep: () => ({}), particle: sized(7) },
};

export const PARTICLES = 18;

/** Where each particle belongs, in shares of the layer, and by how many seconds it is ahead. */
const sparks = Array.from({ length: PARTICLES }, (_, index) => ({
  key: `particle-${index + 1}`,
  ahead: 0.2 + 0.6 * index,
  across: ((11 * index + 3) % 100) / 100,
  down: ((17 * index + 5) % 100) / 100,
}));

type Lit = { readonly color: string; readonly size: Size; readonly opacity: number };

/**
 * The light that an effect throws on a layer. Over a picture it ends where the picture ends; behind words it fades out.
 * Without a time it stands still.
 */
export function effectLight(
  effect: string,
  { color, size, opacity }: Lit,
  seconds: number | null,
  isPicture: boolean,
): readonly LayerPart[] {
  const category = effectCategorySlug(effect);
  const sweep = overlays[category]?.sweep?.(seconds ?? 0);
  const light = effect === 'spotlight' || (effect === 'vignette' && isPicture) ? effect : category;
  if (light === category && !sweep) return [];
  // What turns has to reach into the corners.
  const side = isPicture ? Math.hypot(size.width, size.height) : 2 * size.height;
  const { across = 0, down = 0, turn = 0, scale = 1, opacity: strength = 1 } = sweep ?? {};
  return [
    {
      key: 'light',
      content: { kind: 'painted', look: { kind: 'light', light, color, isSoft: !isPicture }, filters: [], lean: null },
      size: turn === 0 ? size : { width: side, height: side },
      x: (0.5 + across) * size.width,
      y: (0.5 + down) * size.height,
      turn,
      scale,
      opacity: opacity * strength,
      clipped: isPicture,
    },
  ];
}

/** A keyframed colour is another one with each frame. */
const MOST_KNOWN = 256;
const knownSparks = new Map<string, Painted>();

/** The same record each time: hundreds of sparks are compared with their last frame's, and are then done at a glance. */
function sparkOf(light: Particle['look'], color: string): Painted {
  const key = `${light} ${color}`;
  const known = knownSparks.get(key);
  if (known) return known;
  const spark: Painted = {
    kind: 'painted',
    look: { kind: 'light', light, color, isSoft: false },
    filters: [],
    lean: null,
  };
  if (knownSparks.size >= MOST_KNOWN) knownSparks.clear();
  knownSparks.set(key, spark);
  return spark;
}

/** The particles of an effect at a time. */
export function effectParticles(effect: string, { color, size, opacity }: Lit, seconds: number): readonly LayerPart[] {
  const { particle } = overlays[effectCategorySlug(effect)] ?? { particle: usual };
  const content = sparkOf(particle.look, particle.color ?? mixHexColors(color, '#ffffff', 0.55));
  return sparks.map(({ key, ahead, across, down }) => {
    const course = restarting(seconds + ahead, 6);
    const y = down + particle.rise * (0.48 - course);
    // Gone before it would leave the layer.
    const shown = Math.max(0, Math.min(1, course / 0.12, (1 - course) / 0.24, 12 * y, 12 * (1 - y)));
    return {
      key,
      content,
      size: particle.size,
      x: across * size.width + particle.drift * (course - 0.5),
      y: y * size.height,
      turn: particle.spin * course,
      scale: between(...particle.grow, course),
      opacity: opacity * particle.opacity * shown,
      clipped: false,
    };
  });
}
