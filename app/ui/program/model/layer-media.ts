/*
 * Tells whether a layer's imported media can be an image or a video, and works out rectangles: the
 * bounds of an outline, a rectangle with a margin, and the place of a picture in its box. Nothing
 * here loads the media; the answers come from the address and the sizes alone.
 */
import type { CompositeLayer } from './layer.ts';

/**
 * The order matters: a blank address is neither, then a stored type decides, and the address is
 * looked at last.
 */
const isOfType = (layer: CompositeLayer, type: 'image' | 'video'): boolean => {
  const source = layer.importedSource?.trim();
  if (!source) return false;
  if (layer.importedMediaType) return layer.importedMediaType === type;
  return source.startsWith(`data:${type}`) || /^(blob:|https?:\/\/)/.test(source);
};

/** An address that doesn't tell what it leads to counts as both. */
export const hasImportedVideo = (layer: CompositeLayer): boolean => isOfType(layer, 'video');
export const hasImportedImage = (layer: CompositeLayer): boolean => isOfType(layer, 'image');

export type Size = { readonly width: number; readonly height: number };
export type Rect = Size & { readonly x: number; readonly y: number };

export type Outline = readonly (readonly [x: number, y: number])[];

/**
 * Needs at least one point, since the minimum of none is Infinity.
 */
export function boundsOf(outline: Outline): Rect {
  const [across, down] = [outline.map(([x]) => x), outline.map(([, y]) => y)];
  const [x, y] = [Math.min(...across), Math.min(...down)];
  return { x, y, width: Math.max(...across) - x, height: Math.max(...down) - y };
}

export function grownBy({ x, y, width, height }: Rect, margin: number): Rect {
  return { x: x - margin, y: y - margin, width: width + 2 * margin, height: height + 2 * margin };
}

/** Where a picture lies in a box: over all of it, wholly inside it, or stretched to it. */
export function fitRect(
  source: Size,
  box: Size,
  mode: NonNullable<CompositeLayer['imageFit']> = 'cover',
): Rect | undefined {
  const sizes = [source.width, source.height, box.width, box.height];
  // A size of 0 or NaN has no usable factor, so callers must expect no rectangle.
  if (!sizes.every((size) => Number.isFinite(size) && size > 0)) return undefined;
  if (mode === 'fill') return { x: 0, y: 0, width: box.width, height: box.height };
  // The smaller factor keeps the whole picture inside, the larger leaves no gap. With the larger
  // one x or y can be negative: the overhang is split evenly between both sides.
  const choose = mode === 'contain' ? Math.min : Math.max;
  const factor = choose(box.width / source.width, box.height / source.height);
  const [width, height] = [source.width * factor, source.height * factor];
  return { x: (box.width - width) / 2, y: (box.height - height) / 2, width, height };
}
