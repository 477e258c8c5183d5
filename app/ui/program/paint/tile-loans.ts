import type { Tile } from '../looks/tile.ts';
import type { Stroke } from './stroke.ts';

/** Strokes that name their tiles; with those that the worker lacks, and those that it no longer has to keep. */
export type Loan = {
  readonly strokes: readonly Stroke<number>[];
  readonly lent: readonly (readonly [name: number, tile: Tile])[];
  readonly recalled: readonly number[];
};

/** Pixels of tiles that the newest picture doesn't need: another canvas does, or they come round again. */
const MOST_SPARE = 4_000_000;
/** No tile counts for less, or tiny ones would pile up by the thousand. */
const LIGHTEST = 10_000;

/** Knows which tiles one worker holds, so that each is copied to it once. */
export class TileLoans {
  /** The one that was needed last comes first. */
  #names = new Map<Tile, number>();
  #named = 0;

  /** If `send` throws, nothing was lent. */
  lend(strokes: readonly Stroke[], send: (loan: Loan) => void): void {
    const names = new Map<Tile, number>();
    const lent: (readonly [number, Tile])[] = [];
    const nameOf = (tile: Tile): number => {
      let name = names.get(tile) ?? this.#names.get(tile);
      if (name === undefined) {
        this.#named += 1;
        name = this.#named;
        lent.push([name, tile]);
      }
      names.set(tile, name);
      return name;
    };
    const named = strokes.map((stroke) => withTiles(stroke, nameOf));

    const recalled: number[] = [];
    let spare = 0;
    for (const [tile, name] of this.#names) {
      if (names.has(tile)) continue;
      spare += Math.max(LIGHTEST, tile.image.width * tile.image.height);
      if (spare > MOST_SPARE) recalled.push(name);
      else names.set(tile, name);
    }
    send({ strokes: named, lent, recalled });
    this.#names = names;
  }
}

/** The stroke with its tiles exchanged: for their names, or back. */
export function withTiles<From, To>(stroke: Stroke<From>, exchange: (tile: From) => To): Stroke<To> {
  if (stroke.kind !== 'tile') return stroke;
  const { tile, fading } = stroke;
  return { ...stroke, tile: exchange(tile), fading: fading && { ...fading, to: exchange(fading.to) } };
}
