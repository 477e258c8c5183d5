import type { Brush } from '../looks/brush.ts';
import { boundsOf, type Outline } from '../model/layer-media.ts';

/** In the pixels of the canvas. */
export type GlassStroke = {
  readonly kind: 'glass';
  readonly outline: Outline;
  readonly radius: number;
  readonly opacity: number;
};

const sheet = new OffscreenCanvas(1, 1);

/** Pixels of the sheet that the blur spreads over. The sheet is so much smaller than the picture, and the blur cheaper. */
const SPREAD = 3;

/** Blurs what has been painted behind a layer. */
export function paintGlass(context: Brush, { outline, radius, opacity }: GlassStroke): void {
  const bounds = boundsOf(outline);
  const { canvas } = context;
  const [x, y] = [Math.max(0, bounds.x - 2 * radius), Math.max(0, bounds.y - 2 * radius)];
  const width = Math.min(canvas.width, bounds.x + bounds.width + 2 * radius) - x;
  const height = Math.min(canvas.height, bounds.y + bounds.height + 2 * radius) - y;
  const brush = sheet.getContext('2d');
  if (!brush || !(width >= 1 && height >= 1)) return;

  const smaller = Math.min(1, SPREAD / radius);
  sheet.width = Math.ceil(width * smaller);
  sheet.height = Math.ceil(height * smaller);
  brush.imageSmoothingQuality = 'medium';
  brush.drawImage(canvas, x, y, width, height, 0, 0, sheet.width, sheet.height);
  brush.filter = `blur(${radius * smaller}px)`;
  brush.drawImage(sheet, 0, 0);

  context.save();
  context.resetTransform();
  context.beginPath();
  for (const point of outline) context.lineTo(...point);
  context.clip();
  context.globalAlpha = opacity;
  context.globalCompositeOperation = 'source-over';
  context.imageSmoothingEnabled = true;
  context.drawImage(sheet, x, y, width, height);
  context.restore();
}
