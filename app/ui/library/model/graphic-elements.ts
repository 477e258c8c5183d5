import type { Motion } from '../../program/model/motion.ts';

/** A symbol, ready to stand on the picture. */
export type GraphicElementPreset = {
  readonly name: string;
  readonly content: string;
  readonly color: string;
  readonly effect: string;
  readonly motion: Motion;
};

const preset = (name: string, color: string, effect: string, motion: Motion): GraphicElementPreset => ({
  name,
  content: name,
  color,
  effect,
  motion,
});

export const graphicElementPresets: readonly GraphicElementPreset[] = [
  preset('Cross', '#f6c85f', 'glow', 'fade'),
  preset('Dove', '#f8fbff', 'shadow', 'orbit'),
  preset('Bible', '#70a7ff', 'outline', 'blur-in'),
  preset('Crown', '#42d392', 'neon', 'shimmer'),
  preset('Flame', '#ff7a90', 'glow', 'pulse'),
  preset('Communion', '#f6c85f', 'glass', 'slide'),
  preset('Water', '#70a7ff', 'spotlight', 'zoom'),
  preset('Palm', '#42d392', 'shadow', 'bounce'),
  preset('Star', '#f8fbff', 'glow', 'rotate'),
];
