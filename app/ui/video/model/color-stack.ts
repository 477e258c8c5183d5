import type { MasterEffects } from '../../program/model/effects.ts';
import { gradeColor } from './grade-color.ts';
import { bakeGradeCurves } from './grade-curves.ts';
import { type Cube, sampleLut } from './lut.ts';
import { colorStackOf } from './master-effects.ts';
import type { Rgb } from './rgb.ts';
import { type Treatment, treatmentOf } from './treatment.ts';

/** The layers of the master colours that change the picture, from the top. */
export type ColorStack = readonly Treatment[];

export function activeColorStack(effects: MasterEffects): ColorStack {
  return colorStackOf(effects).flatMap((layer) => {
    if (!layer.enabled) return [];
    return treatmentOf(layer.kind === 'lut' ? { lut: layer.lut } : { grade: layer.colorGrade }) ?? [];
  });
}

/** Points an axis, whatever the tables in the stack have. */
const SIZE = 33;

/** One table that does what the whole stack does: a frame then costs one look-up. */
export function bakeColorStack(stack: ColorStack): Cube {
  const steps = stack.map(({ cube, grade }): ((color: Rgb) => Rgb) => {
    if (!grade) return (color) => (cube ? sampleLut(cube, color) : color);
    const curves = bakeGradeCurves(grade);
    return (color) => gradeColor(grade, curves, color);
  });
  const table = new Float32Array(3 * SIZE ** 3);
  for (let point = 0; point < SIZE ** 3; point += 1) {
    const level = (stride: number): number => (Math.floor(point / stride) % SIZE) / (SIZE - 1);
    const given: Rgb = [level(1), level(SIZE), level(SIZE * SIZE)];
    table.set(
      steps.reduce((color, step) => step(color), given),
      3 * point,
    );
  }
  return { size: SIZE, domainMin: [0, 0, 0], domainMax: [1, 1, 1], strength: 1, table };
}
