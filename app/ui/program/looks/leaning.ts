import { clamp } from '../../../shared/clamp.ts';
import { boundsOf, type Rect } from '../model/layer-media.ts';
import { type Lean, leaningPoint } from '../scene/matrix.ts';
import type { Brush } from './brush.ts';
import { begin, MOST_DEAR_PIXELS, newCanvas, type Sheet } from './sheet.ts';

/**
 * A canvas only moves, turns and scales: a picture that leans is drawn in pieces, each a little else. Pieces of this
 * size meet without a step.
 */
const PIECE = 110;
const MOST_PIECES = 24;

const piecesOf = (side: number): number => Math.min(MOST_PIECES, Math.ceil(side / PIECE));

/** What a part of a leaning box covers. One that is seen almost from its edge may reach anywhere: it is cut off. */
function leaningBounds(lean: Lean, { x, y, width, height }: Rect): Rect {
  const far = Math.max(width, height);
  return boundsOf(
    [x, x + width].flatMap((across) =>
      [y, y + height].map((down) => {
        const [right, below] = leaningPoint(lean, across, down);
        return [clamp(right, x - far, x + width + far), clamp(below, y - far, y + height + far)] as const;
      }),
    ),
  );
}

const canvas = newCanvas();

/** A part of a box as it is seen leaning into the depth; `draw` draws it upright. The next one takes the same sheet. */
export function leaningSheet(draw: (brush: Brush) => void, area: Rect, lean: Lean, resolution: number): Sheet {
  const sheet = begin(canvas, leaningBounds(lean, area), resolution, MOST_DEAR_PIXELS);
  const { brush } = sheet;
  const [columns, rows] = [piecesOf(area.width), piecesOf(area.height)];
  const [across, down] = [area.width / columns, area.height / rows];
  const at = (column: number, row: number): readonly [number, number] =>
    leaningPoint(lean, area.x + column * across, area.y + row * down);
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
      brush.translate(-area.x - (column + 0.5) * across, -area.y - (row + 0.5) * down);
      draw(brush);
      brush.restore();
    }
  }
  return sheet;
}
