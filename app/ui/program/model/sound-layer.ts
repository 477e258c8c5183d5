import { clamp } from '../../../shared/clamp.ts';
import type { CompositeLayer } from './layer.ts';
import { defaultLiveBackground } from './live-background.ts';
import type { ProceduralParams } from './procedural.ts';
import { textFonts } from './text-format.ts';

/** Seconds. No composition can be played for longer. */
export const LONGEST_TIME = 1e7;

/**
 * The numbers that a picture is built from, with the least and the most that can be painted, and what stands for a
 * number that is none. Files and keyframes bring any.
 */
const limits = {
  start: [-LONGEST_TIME, LONGEST_TIME, 0],
  duration: [0, LONGEST_TIME, 0],
  opacity: [0, 100, 100],
  scale: [0, 2000, 100],
  rotate: [-36_000, 36_000, 0],
  rotateX: [-360, 360, 0],
  rotateY: [-360, 360, 0],
  x: [-1000, 1000, 0],
  y: [-1000, 1000, 0],
  depth: [-400, 400, 0],
  shadow: [0, 100, 64],
  layerBlur: [0, 60, 0],
  fontSize: [1, 1000, 40],
} as const satisfies {
  readonly [K in keyof CompositeLayer]?: readonly [least: number, most: number, otherwise: number];
};

const names = Object.keys(limits) as readonly (keyof typeof limits)[];

/** The layer as it can be painted: mostly the layer itself. */
export function soundLayer(layer: CompositeLayer): CompositeLayer {
  let sound = layer;
  for (const name of names) {
    const value = layer[name];
    if (value === undefined) continue;
    const [least, most, otherwise] = limits[name];
    if (value >= least && value <= most) continue;
    sound = { ...sound, [name]: Number.isNaN(value) ? otherwise : Math.min(most, Math.max(least, value)) };
  }
  if (!textFonts.includes(layer.fontFamily)) sound = { ...sound, fontFamily: 'Inter' };
  return layer.proceduralParams ? { ...sound, proceduralParams: soundParams(layer.proceduralParams) } : sound;
}

const usualParams = defaultLiveBackground.params;
const paramNames = Object.keys(usualParams) as readonly (keyof ProceduralParams)[];

/** Nobody has looked into this record yet: what is missing or of another kind is as in the first background. */
function soundParams(params: ProceduralParams): ProceduralParams {
  let sound = params;
  for (const name of paramNames) {
    const isSound =
      typeof usualParams[name] === 'string' ? typeof params[name] === 'string' : Number.isFinite(params[name]);
    if (!isSound) sound = { ...sound, [name]: usualParams[name] };
  }
  return { ...sound, opacity: clamp(sound.opacity, 0, 1), blur: clamp(sound.blur, 0, 60) };
}
