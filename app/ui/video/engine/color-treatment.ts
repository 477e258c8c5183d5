import type { MasterEffects } from '../../program/model/effects.ts';
import type { ColorGrade } from '../model/color-grade.ts';

/** All that the painters of Program ask about colour. */
export type ColorTreatment = {
  /** Whether a picture with these master effects and these grades of its layers has to be painted to look right. */
  needsColorPass(effects: MasterEffects, grades: readonly ColorGrade[]): boolean;
  /** The picture of a layer with its grade; nothing, and the original shows. */
  gradeCanvasDrawing(picture: CanvasImageSource, grade: ColorGrade): CanvasImageSource | undefined;
  /** Changes the canvas in place. Tells whether it can be shown. */
  applyMasterEffects(canvas: HTMLCanvasElement, effects: MasterEffects): boolean;
};

/** Passes every picture through as it is: grades, lookup tables and master effects are kept, but not drawn. */
export const colorTreatment: ColorTreatment = {
  needsColorPass: () => false,
  gradeCanvasDrawing: () => undefined,
  applyMasterEffects: () => true,
};
