import type { Size } from '../model/layer-media.ts';
import { filterReach, filterText } from '../scene/filter.ts';
import { type Matrix, pointOn } from '../scene/matrix.ts';
import type { Painted } from '../scene/scene-layer.ts';
import type { FindImage } from './images.ts';
import { paintLook } from './paint-look.ts';

/** A canvas holds no more than this each way. */
const LARGEST = 4096;

/** How far a tile goes beyond its box on each side: there the shadow lies. */
export function tileReach({ filters }: Painted): number {
  return Math.ceil(filterReach(filters));
}

/**
 * The pixels for each unit of a look, given those of the picture. Steps, so that a motion that zooms a little doesn't
 * paint the tile anew with every frame.
 */
export function tileResolution(matrix: Matrix, { width, height }: Size, pictureScale: number): number {
  const [left, top] = pointOn(matrix, width / 2 - 1, height / 2 - 1);
  const [right, bottom] = pointOn(matrix, width / 2 + 1, height / 2 + 1);
  const scale = Math.hypot(right - left, bottom - top) / Math.hypot(2, 2);
  const step = scale > 0.6 ? Math.ceil(2 * (scale - 0.12)) / 2 : Math.max(0.125, Math.ceil(8 * scale) / 8);
  return Math.min(step * pictureScale, LARGEST / Math.max(width, height));
}

let scratch: OffscreenCanvas | undefined;

/** Paints a look and what its filters add to it. */
export function paintTile(
  canvas: HTMLCanvasElement | OffscreenCanvas,
  painted: Painted,
  size: Size,
  resolution: number,
  findImage: FindImage,
): void {
  const reach = tileReach(painted);
  canvas.width = Math.max(1, Math.ceil((size.width + 2 * reach) * resolution));
  canvas.height = Math.max(1, Math.ceil((size.height + 2 * reach) * resolution));
  const context = canvas.getContext('2d') as CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D | null;
  if (!context) return;
  const { look, filters } = painted;
  if (filters.length === 0) {
    context.scale(resolution, resolution);
    paintLook(context, look, size, findImage);
    return;
  }
  scratch ??= new OffscreenCanvas(1, 1);
  scratch.width = canvas.width;
  scratch.height = canvas.height;
  const bare = scratch.getContext('2d');
  if (!bare) return;
  bare.scale(resolution, resolution);
  bare.translate(reach, reach);
  paintLook(bare, look, size, findImage);
  context.filter = filterText(filters, resolution);
  context.drawImage(scratch, 0, 0);
  context.filter = 'none';
  if (look.kind === 'frame') {
    context.scale(resolution, resolution);
    context.clearRect(reach, reach, size.width, size.height);
  }
}
