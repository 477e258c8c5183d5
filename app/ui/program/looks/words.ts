import type { TextFace } from '../scene/scene.ts';
import type { Brush } from './brush.ts';
import { measureFace } from './faces.ts';
import { broken, evenlyBroken, measuredText, type Row, widest } from './line-breaks.ts';

/** Rows of words of one size, as they fit into a room. */
export type Block = {
  readonly rows: readonly string[];
  readonly face: TextFace;
  readonly size: number;
  readonly width: number;
  /** From one row to the next. */
  readonly pitch: number;
};

type Room = { readonly width: number; readonly height: number; readonly pitch?: number; readonly smallest?: number };

/** The words as large as they are wanted, or as large as the room allows. They are broken between words; only one that
 * is wider than the room comes in pieces. */
export function fittedBlock(
  text: string,
  face: TextFace,
  wanted: number,
  { width, height, pitch = 1.2, smallest = 8 }: Room,
): Block {
  // For one long word the others become smaller by half at most.
  const measured = measuredText(
    text.split('\n'),
    (part) => measureFace(part, face),
    width / Math.max(smallest, wanted / 2),
  );
  const rowsAt = (size: number, breakLines: typeof broken): readonly Row[] =>
    breakLines(measured, width / size).flatMap((line) => (line.length > 0 ? line : [{ text: '', width: 0 }]));
  const fits = (size: number): boolean => {
    const rows = rowsAt(size, broken);
    return rows.length * pitch * size <= height && widest(rows) * size <= width;
  };
  let size = wanted;
  while (size > smallest && !fits(size)) size = Math.max(smallest, size * 0.96);
  const rows = rowsAt(size, evenlyBroken);
  return { rows: rows.map((row) => row.text), face, size, width: widest(rows) * size, pitch: pitch * size };
}

export function blockHeight({ rows, pitch }: Block): number {
  return rows.length * pitch;
}

/** `x` is the edge or the middle that the rows keep to, `top` the upper edge of the first row. */
export function paintBlock(
  brush: Brush,
  { rows, face, size, pitch }: Block,
  x: number,
  top: number,
  align: CanvasTextAlign,
): void {
  setFace(brush, face, size);
  brush.textAlign = align;
  for (const [index, row] of rows.entries()) brush.fillText(row, x, top + index * pitch + pitch / 2 + 0.36 * size);
}

/** Baselines, as everywhere: the feet of the letters stand at `y`. */
export function setFace(brush: Brush, { family, weight, italic }: TextFace, size: number): void {
  brush.textRendering = 'geometricPrecision';
  brush.textBaseline = 'alphabetic';
  brush.font = `${italic ? 'italic ' : ''}${weight} ${size}px ${family}`;
}
