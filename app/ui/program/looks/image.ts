import { fitRect, type Size } from '../model/layer-media.ts';
import type { ImageLook, PlaceholderLook } from '../scene/look.ts';
import { type Brush, paintPanel } from './brush.ts';
import type { FindImage } from './images.ts';
import { fittedBlock, paintBlock } from './words.ts';

/** An image that hasn't come yet leaves its place empty. */
export function paintImage(brush: Brush, look: ImageLook, box: Size, findImage: FindImage): void {
  const image = findImage(look.source);
  if (image) paintFitted(brush, look, box, image.source, image);
}

export function paintFitted(
  brush: Brush,
  { fit, mask, cutOut }: ImageLook,
  box: Size,
  image: CanvasImageSource,
  size: Size,
): void {
  const place = fitRect(size, box, fit);
  if (!place) return;
  brush.save();
  if (mask !== 'none') {
    // A mask lies on what is seen of the image, not on the empty room beside it.
    const [left, top] = [Math.max(0, place.x), Math.max(0, place.y)];
    const [width, height] = [Math.min(place.width, box.width), Math.min(place.height, box.height)];
    brush.clip(maskPath(mask, left, top, width, height));
  } else {
    brush.beginPath();
    brush.rect(0, 0, box.width, box.height);
    brush.clip();
  }
  if (cutOut) brush.filter = 'contrast(1.12) saturate(1.18)';
  brush.drawImage(image, place.x, place.y, place.width, place.height);
  brush.restore();
}

function maskPath(mask: ImageLook['mask'], x: number, y: number, width: number, height: number): Path2D {
  const path = new Path2D();
  const [middle, centre] = [x + width / 2, y + height / 2];
  const side = Math.min(width, height);
  switch (mask) {
    case 'rounded':
      path.roundRect(x, y, width, height, 14);
      break;
    case 'circle':
      path.arc(middle, centre, side / 2, 0, 2 * Math.PI);
      break;
    case 'arch':
      path.roundRect(x, y, width, height, [width / 2, width / 2, 8, 8]);
      break;
    case 'diamond':
      path.moveTo(middle, centre - side / 2);
      path.lineTo(middle + side / 2, centre);
      path.lineTo(middle, centre + side / 2);
      path.lineTo(middle - side / 2, centre);
      path.closePath();
      break;
    case 'wide-cross':
      path.rect(middle - 0.12 * side, centre - side / 2, 0.24 * side, side);
      path.rect(middle - side / 2, centre - 0.12 * side, side, 0.24 * side);
      break;
  }
  return path;
}

/** The name stands at the top: the middle is where a title lies over it. */
export function paintPlaceholder(brush: Brush, { text, color }: PlaceholderLook, { width, height }: Size): void {
  paintPanel(brush, '#111722', [0, 0, width, height]);
  brush.strokeStyle = color;
  brush.lineWidth = 4;
  brush.strokeRect(4, 4, width - 8, height - 8);
  const face = { family: '"Inter Variable", sans-serif', weight: 700, italic: false };
  const words = fittedBlock(text, face, Math.max(24, 0.045 * width), { width: 0.8 * width, height: 0.5 * height });
  brush.fillStyle = '#dce7f5';
  paintBlock(brush, words, width / 2, 0.08 * height, 'center');
}
