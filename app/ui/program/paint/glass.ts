import { glassOutline } from '../looks/glass.ts';
import { boundsOf } from '../model/layer-media.ts';
import type { Glass } from '../scene/scene-layer.ts';

const sheet = new OffscreenCanvas(1, 1);

/** Pixels of the sheet that the blur spreads over. The sheet is so much smaller than the picture, and the blur cheaper. */
const SPREAD = 3;

/** Blurs what has been painted behind a layer. The context stands in the layer's box. */
export function paintGlass(context: CanvasRenderingContext2D, glass: Glass): void {
  const place = context.getTransform();
  const outline = glassOutline(glass).map(([x, y]) => {
    const point = place.transformPoint({ x, y });
    return [point.x, point.y] as const;
  });
  const radius = glass.radius * Math.hypot(place.c, place.d);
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
  context.globalAlpha = glass.opacity;
  context.drawImage(sheet, x, y, width, height);
  context.restore();
}
