import { clamp } from '../../../shared/clamp.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { hasClock, layerTimer, layerTraits } from '../model/layer-kinds.ts';
import { hasImportedVideo, type Rect, type Size } from '../model/layer-media.ts';
import { type Moved, motionOf } from '../model/motion.ts';
import { coverScale, type Lean, type Matrix, matrixAround, type Pose, type Shift, seen, shifted } from './matrix.ts';
import type { LayerPart } from './scene-layer.ts';

/** Every place and size of a scene is given on a picture of this size, whatever the size of the screen. */
export const picture: Size = { width: 1920, height: 1080 };

/** A box by its distances from the edges, in percent of the picture. */
const inset = (top: number, right: number, bottom: number, left: number): Rect => ({
  x: (left / 100) * picture.width,
  y: (top / 100) * picture.height,
  width: (1 - (left + right) / 100) * picture.width,
  height: (1 - (top + bottom) / 100) * picture.height,
});

/** The picture's own edges are the layer's. */
export const fillsPicture = (layer: CompositeLayer): boolean =>
  (layer.mediaFrame === 'canvas' && ['image', 'video-feed'].includes(layer.kind)) ||
  (!layerTraits[layer.kind].box && !hasClock(layer));

/** Where a layer stands before it is moved, turned and scaled. */
function layerBox(layer: CompositeLayer): Rect {
  if (hasClock(layer)) {
    const { widthPercent = 64, heightPercent = 22 } = layerTimer(layer);
    return inset(50 - heightPercent / 2, 50 - widthPercent / 2, 50 - heightPercent / 2, 50 - widthPercent / 2);
  }
  const { box } = layerTraits[layer.kind];
  return box && !fillsPicture(layer) ? inset(...box) : inset(0, 0, 0, 0);
}

/** Pictures that only lie flat: neither tilt nor depth, and no light around them. */
export function liesFlat(layer: CompositeLayer): boolean {
  if (layer.kind === 'background') return Boolean(layer.deviceId) || hasImportedVideo(layer);
  return hasClock(layer) || fillsPicture(layer);
}

const tilt = (value: number): number => clamp(value, -18, 18);

export type Placed = { readonly box: Size; readonly matrix: Matrix; readonly lean: Lean | null };

/**
 * Where a layer stands now. `index` is its place in the stack: those with a depth lean a little more, the higher they
 * are. What has no depth stands upright, or a camera picture would look as if it hung askew.
 */
export function placeLayer(layer: CompositeLayer, index: number, moved: Moved): Placed {
  const box = layerBox(layer);
  const flat = liesFlat(layer);
  const depth = flat ? 0 : (layer.depth ?? 0);
  const pose: Pose = {
    x: box.x + box.width / 2,
    y: box.y + box.height / 2,
    depth,
    rotateX: flat ? 0 : (layer.rotateX ?? tilt(-0.26 * depth)),
    rotateY: flat ? 0 : (layer.rotateY ?? (depth === 0 ? 0 : tilt(0.22 * depth + 0.7 * index))),
  };
  // The lean is that of the layer's usual place. Painted anew for each step, a layer on its way would stumble.
  const { matrix, lean } = seen(pose, box);
  const shift: Shift = {
    across: ((layer.x ?? 0) / 100) * picture.width + (moved.across ?? 0) * box.width,
    down: ((layer.y ?? 0) / 100) * picture.height + (moved.down ?? 0) * box.height,
    turn: layer.rotate + (moved.turn ?? 0),
    turnAround: moved.turnAround ?? 0,
    scale: (layer.scale / 100) * (moved.scale ?? 1),
  };
  const size = { width: box.width, height: box.height };
  if (layer.kind !== 'background') return { box: size, matrix: shifted(matrix, box, shift), lean };
  // A background fills the picture however it is turned, and has no lines that would tell its tilt.
  const scale = shift.scale * coverScale(layer.rotate, picture) * (motionOf(layer.motion).room ?? 1);
  return { box: size, matrix: inSteps(shifted(matrix, box, { ...shift, scale })), lean: null };
}

/**
 * A background moves by a tenth of a pixel with each frame, and shows no line that would tell. In steps of half a pixel
 * the whole picture is composed anew some ten times a second, not sixty.
 */
function inSteps([a, b, c, d, e, f]: Matrix): Matrix {
  const step = (value: number): number => Math.round(value * 2000) / 2000;
  const half = (distance: number): number => Math.round(distance * 2) / 2;
  return [step(a), step(b), step(c), step(d), half(e), half(f)];
}

/** How a part lies, given how its layer does. */
export function placePart({ x, y, turn, scale, size }: LayerPart, [a, b, c, d, e, f]: Matrix): Matrix {
  const [sine, cosine] = [scale * Math.sin((turn * Math.PI) / 180), scale * Math.cos((turn * Math.PI) / 180)];
  const turned = [a * cosine + c * sine, b * cosine + d * sine, c * cosine - a * sine, d * cosine - b * sine] as const;
  return matrixAround(a * x + c * y + e, b * x + d * y + f, turned, size);
}
