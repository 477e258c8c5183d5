import type { Size } from '../model/layer-media.ts';
import { type Fade, fadeOpacities } from '../model/motion.ts';
import { wordsOf } from '../scene/look-words.ts';
import type { Painted } from '../scene/scene-layer.ts';
import { facesLoaded } from './faces.ts';
import { type Fading, faded, type Shown } from './fading.ts';
import { finished } from './finish.ts';
import { gradedTile } from './graded-tile.ts';
import { imageCache } from './images.ts';
import { restored } from './restored.ts';
import { paintTile, type Tile } from './tile.ts';

/** Pixels: a dozen whole pictures, or the titles of a long opener, which then come round again without being painted. */
const MOST_KEPT = 25_000_000;

/** A look that fades has a tile for each end. */
export type Tiles = { readonly tile: Tile; readonly fading?: Fading };

type Kept = Size & {
  readonly tiles: Tiles;
  readonly resolution: number;
  /** No face, image or grade has come that it was painted without. */
  readonly isCurrent: () => boolean;
};

/** By what they show; the one that was asked for longest ago comes first. */
const byContent = new Map<string, Kept>();
/** A picture keeps the identity of what hasn't changed: most tiles are found without a look at their content. */
const byIdentity = new WeakMap<Painted, Kept>();
let keptPixels = 0;

/** A look as it is seen now. */
export function tileOf(painted: Painted, size: Size, resolution: number): Shown {
  const { tile, fading } = tilesOf(painted, size, resolution);
  return finished(faded(tile, fading), painted.finish);
}

/** Painted once for all monitors and painters of the window, and for all the sparks that are alike. */
export function tilesOf(painted: Painted, size: Size, resolution: number): Tiles {
  let kept = byIdentity.get(painted);
  const fits = kept?.resolution === resolution && kept.width === size.width && kept.height === size.height;
  if (!kept || !fits || !kept.isCurrent()) {
    const { fade, finish: _, ...plain } = painted;
    kept = fade ? bothEnds(plain, fade, size, resolution) : stored(plain, size, resolution);
    byIdentity.set(painted, kept);
  }
  return kept.tiles;
}

function bothEnds(plain: Painted, fade: Fade, size: Size, resolution: number): Kept {
  const endOf = ({ filters }: Fade['from']) =>
    stored({ ...plain, filters: [...plain.filters, ...filters] }, size, resolution);
  const [from, to] = [endOf(fade.from), endOf(fade.to)];
  const tiles = { ...from.tiles, fading: { to: to.tiles.tile, opacities: fadeOpacities(fade) } };
  return { ...from, tiles, isCurrent: () => from.isCurrent() && to.isCurrent() };
}

function stored(painted: Painted, size: Size, resolution: number): Kept {
  const key = JSON.stringify([size, resolution, painted]);
  const known = byContent.get(key);
  const kept = known?.isCurrent() ? known : paint(painted, size, resolution);
  forget(key);
  byContent.set(key, kept);
  keptPixels += weightOf(key, kept);
  for (const oldest of byContent.keys()) {
    if (keptPixels <= MOST_KEPT) break;
    forget(oldest);
  }
  return kept;
}

function paint({ grade, ...painted }: Painted, size: Size, resolution: number): Kept {
  if (grade) {
    const plain = stored(painted, size, resolution);
    const { tile, isCurrent } = gradedTile(plain.tiles.tile, grade);
    return { ...plain, tiles: { tile }, isCurrent: () => plain.isCurrent() && isCurrent() };
  }
  const missed: string[] = [];
  const tile = paintTile(painted, size, resolution, (address) => {
    const image = imageCache.find(address);
    if (!image) missed.push(address);
    return image;
  });
  const isWritten = painted.look.kind === 'placeholder' || wordsOf(painted.look) !== undefined;
  const [faces, graphics] = [facesLoaded(), restored.get()];
  const isCurrent = () =>
    graphics === restored.get() && !(isWritten && faces !== facesLoaded()) && !missed.some(imageCache.find);
  return { ...size, tiles: { tile }, resolution, isCurrent };
}

/** The key counts too: it may hold a whole image as its address. */
const weightOf = (key: string, { tiles: { tile } }: Kept): number => tile.image.width * tile.image.height + key.length;

function forget(key: string): void {
  const kept = byContent.get(key);
  if (kept) keptPixels -= weightOf(key, kept);
  byContent.delete(key);
}
