import { tileResolution } from '../looks/tile.ts';
import { tileOf } from '../looks/tile-store.ts';
import { boundsOf, grownBy, type Rect } from '../model/layer-media.ts';
import type { Picture } from '../scene/picture.ts';
import { placePart } from '../scene/placement.ts';
import type { SceneLayer } from '../scene/scene-layer.ts';

/** Layers. More are spread over all of the picture anyway. */
const MOST_CHANGED = 3;

/** Smoothed edges reach a little beyond their place. */
const FRINGE = 2;

/** The whole pixels of a canvas in which a picture differs from the one before it; nothing where that can't be told. */
export function changedArea(before: Picture, picture: Picture, scale: number): Rect | undefined {
  // Glass takes its colours from around it, and a live picture changes unannounced.
  const isPlain = (part: Picture[number]): boolean =>
    part.kind !== 'layer' || (!part.glass && part.parts.every(({ content }) => content.kind === 'painted'));
  if (before.length !== picture.length || !before.every(isPlain) || !picture.every(isPlain)) return undefined;
  const changed = picture.flatMap((part, index) => (part === before[index] ? [] : [part, before[index]]));
  if (changed.length > 2 * MOST_CHANGED || !changed.every((part) => part?.kind === 'layer')) return undefined;
  const corners = changed.flatMap((layer) => cornersOf(layer, scale));
  if (corners.length === 0) return undefined;
  const { x, y, width, height } = grownBy(boundsOf(corners), FRINGE);
  return { x: Math.floor(x), y: Math.floor(y), width: Math.ceil(width), height: Math.ceil(height) };
}

function cornersOf({ parts, matrix, box }: SceneLayer, scale: number): (readonly [number, number])[] {
  return parts.flatMap((part) => {
    if (part.content.kind !== 'painted') return [];
    const { x, y, width, height } = tileOf(part.content, part.size, tileResolution(matrix, box, scale)).place;
    const [a, b, c, d, e, f] = placePart(part, matrix);
    return [x, x + width].flatMap((across) =>
      [y, y + height].map(
        (down) => [scale * (a * across + c * down + e), scale * (b * across + d * down + f)] as const,
      ),
    );
  });
}
