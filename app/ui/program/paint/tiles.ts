import { facesLoaded } from '../looks/faces.ts';
import { imageCache } from '../looks/images.ts';
import type { Rect } from '../model/layer-media.ts';

/** Something that was painted once and is only placed with each frame. */
export type Tile = {
  readonly canvas: OffscreenCanvas;
  /** Where it belongs in its box. */
  readonly place: Rect;
};

type Kept = Tile & {
  readonly content: unknown;
  readonly resolution: number;
  /** Faces and images that had come: what was painted without others is painted again. */
  readonly arrivals: number;
  isUsed: boolean;
};

const arrivals = (): number => facesLoaded() + imageCache.arrived();

/** The tiles of a picture, each painted anew only when its content changes. */
export class Tiles {
  readonly #kept = new Map<string, Kept>();

  /** `paint` tells where its canvas belongs. */
  take(key: string, content: unknown, resolution: number, paint: (canvas: OffscreenCanvas) => Rect): Tile {
    const known = this.#kept.get(key);
    if (known && known.content === content && known.resolution === resolution && known.arrivals === arrivals()) {
      known.isUsed = true;
      return known;
    }
    const canvas = new OffscreenCanvas(1, 1);
    const tile = { canvas, place: paint(canvas), content, resolution, arrivals: arrivals(), isUsed: true };
    this.#kept.set(key, tile);
    return tile;
  }

  /** Forgets what the frame didn't take. */
  endFrame(): void {
    for (const [key, tile] of this.#kept) {
      if (!tile.isUsed) this.#kept.delete(key);
      tile.isUsed = false;
    }
  }
}
