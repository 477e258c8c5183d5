import type { Size } from '../model/layer-media.ts';
import { type Lean, leaningPoint } from '../scene/matrix.ts';
import type { Brush } from './brush.ts';

/**
 * A canvas only moves, turns and scales: a picture that leans is drawn in pieces, each a little else. Pieces of this
 * size meet without a step.
 */
const PIECE = 110;

/** How far a leaning box goes beyond its own edges. */
export function leanReach(lean: Lean, { width, height }: Size): number {
  return Math.max(
    ...[
      [0, 0],
      [width, 0],
      [0, height],
      [width, height],
    ].flatMap(([x = 0, y = 0]) => {
      const [right, down] = leaningPoint(lean, x, y);
      return [-right, right - width, -down, down - height];
    }),
  );
}

/** Draws the picture of a box as it is seen leaning into the depth. Nothing else may be on the canvas yet. */
export function drawLeaning(
  brush: Brush,
  image: CanvasImageSource,
  { width, height }: Size,
  lean: Lean,
  reach: number,
): void {
  const [columns, rows] = [Math.ceil((width + 2 * reach) / PIECE), Math.ceil((height + 2 * reach) / PIECE)];
  const [across, down] = [(width + 2 * reach) / columns, (height + 2 * reach) / rows];
  const at = (column: number, row: number): readonly [number, number] =>
    leaningPoint(lean, column * across - reach, row * down - reach);
  // Neighbours share the pixels along their edge, and their parts add up to a whole: no seam is seen.
  brush.globalCompositeOperation = 'lighter';
  for (let row = 0; row < rows; row += 1) {
    for (let column = 0; column < columns; column += 1) {
      const corners = [at(column, row), at(column + 1, row), at(column + 1, row + 1), at(column, row + 1)] as const;
      const [[x0, y0], [x1, y1], [x2, y2], [x3, y3]] = corners;
      brush.save();
      brush.beginPath();
      for (const corner of corners) brush.lineTo(...corner);
      brush.closePath();
      brush.clip();
      // The piece as a flat one that meets its corners on the average.
      brush.transform(
        (x1 - x0 + x2 - x3) / 2 / across,
        (y1 - y0 + y2 - y3) / 2 / across,
        (x3 - x0 + x2 - x1) / 2 / down,
        (y3 - y0 + y2 - y1) / 2 / down,
        (x0 + x1 + x2 + x3) / 4,
        (y0 + y1 + y2 + y3) / 4,
      );
      brush.drawImage(image, -(column + 0.5) * across, -(row + 0.5) * down, width + 2 * reach, height + 2 * reach);
      brush.restore();
    }
  }
}
