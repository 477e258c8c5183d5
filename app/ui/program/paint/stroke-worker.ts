import { cleared, newCanvas } from '../looks/sheet.ts';
import type { Tile } from '../looks/tile.ts';
import type { Size } from '../model/layer-media.ts';
import { paintStrokes } from './stroke.ts';
import { type Loan, withTiles } from './tile-loans.ts';

export type StrokeOrder = Size & Loan;
/** The first tells that the worker listens. */
export type StrokeReply = 'ready' | ImageBitmap;

const canvas = newCanvas();
let brush = cleared(canvas, 1, 1);
const tiles = new Map<number, Tile>();

function tileNamed(name: number): Tile {
  const tile = tiles.get(name);
  if (!tile) throw new Error(`Tile ${name} was never lent`);
  return tile;
}

self.onmessage = ({ data: { width, height, lent, recalled, strokes } }: MessageEvent<StrokeOrder>) => {
  for (const name of recalled) {
    tileNamed(name).image.close();
    tiles.delete(name);
  }
  for (const [name, tile] of lent) tiles.set(name, tile);
  if (canvas.width !== width || canvas.height !== height) brush = cleared(canvas, width, height);
  try {
    paintStrokes(
      brush,
      strokes.map((stroke) => withTiles(stroke, tileNamed)),
    );
  } finally {
    // A camera has only a few frames to give.
    for (const stroke of strokes)
      if (stroke.kind === 'frame' && stroke.image instanceof VideoFrame) stroke.image.close();
  }
  // Not `transferToImageBitmap`: that takes the canvas's memory along, and for a new one a worker waits for the page.
  createImageBitmap(canvas).then(
    (picture) => self.postMessage(picture satisfies StrokeReply, { transfer: [picture] }),
    reportError,
  );
};

self.postMessage('ready' satisfies StrokeReply);
