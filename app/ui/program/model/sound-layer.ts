import type { CompositeLayer } from './layer.ts';

/**
 * The numbers that a picture is built from, with the least and the most that can be painted, and what stands for a
 * number that is none. Files and keyframes bring any.
 */
const limits = {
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
  return sound;
}
