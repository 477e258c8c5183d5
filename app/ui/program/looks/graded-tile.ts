import { Signal } from '../../shell/signal.ts';
import { gradeCanvasDrawing } from '../../video/engine/grade-drawing.ts';
import type { ColorGrade } from '../../video/model/color-grade.ts';
import type { Tile } from './tile.ts';

/** Counts up when tiles that were put off may have their grade: whoever shows one asks again. */
export const gradesDue = new Signal(0);

const lastGraded = new WeakMap<Tile, Tile>();
let isResting = false;
let hasPutOff = false;

/**
 * A tile with a grade; as it is, where that fails. Grading holds the page, which then rests as long: under a dragged
 * slider a tile keeps its last grade meanwhile.
 */
export function gradedTile(plain: Tile, grade: ColorGrade): { readonly tile: Tile; readonly isCurrent: () => boolean } {
  const last = lastGraded.get(plain);
  if (last && isResting) {
    hasPutOff = true;
    const round = gradesDue.get();
    return { tile: last, isCurrent: () => round === gradesDue.get() };
  }
  const began = performance.now();
  const tile = { ...plain, image: gradeCanvasDrawing(plain.image, grade) ?? plain.image };
  lastGraded.set(plain, tile);
  if (!isResting) setTimeout(endRest, performance.now() - began);
  isResting = true;
  return { tile, isCurrent: () => true };
}

function endRest(): void {
  isResting = false;
  if (!hasPutOff) return;
  hasPutOff = false;
  gradesDue.set(gradesDue.get() + 1);
}
