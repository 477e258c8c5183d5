import { mixHexColors, withOpacity } from '../../../shared/hex-color.ts';

/** What looks are painted with. One unit is a pixel of the whole picture, whatever the size of the canvas. */
export type Brush = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D;

/** A colour with more light in it. */
export const tint = (color: string, share: number): string => mixHexColors(color, '#ffffff', share);

/** A colour that sinks into the dark of the room. */
export const shade = (color: string, share: number): string => mixHexColors(color, '#05070b', share);

/** What is painted next throws a shadow. A canvas doesn't scale shadows with the rest: that is done here. */
export function throwShadow(brush: Brush, color: string, radius: number, right = 0, down = 0): void {
  const { a, b } = brush.getTransform();
  const scale = Math.hypot(a, b);
  brush.shadowColor = color;
  brush.shadowBlur = radius * scale;
  brush.shadowOffsetX = right * scale;
  brush.shadowOffsetY = down * scale;
}

/** A light that fades out without an edge. */
export function paintGlow(
  brush: Brush,
  color: string,
  strength: number,
  x: number,
  y: number,
  across: number,
  down = across,
): void {
  brush.save();
  brush.translate(x, y);
  brush.scale(1, down / across);
  const light = brush.createRadialGradient(0, 0, 0, 0, 0, across);
  for (let step = 0; step <= 16; step += 1) {
    light.addColorStop(step / 16, withOpacity(color, strength * Math.cos((step / 16) * (Math.PI / 2)) ** 2));
  }
  brush.fillStyle = light;
  brush.fillRect(-across, -across, 2 * across, 2 * across);
  brush.restore();
}

export function paintPanel(
  brush: Brush,
  fill: string | CanvasGradient,
  [x, y, width, height]: readonly [number, number, number, number],
  corner: number | readonly [number, number, number, number] = 0,
): void {
  brush.fillStyle = fill;
  brush.beginPath();
  brush.roundRect(x, y, width, height, typeof corner === 'number' ? corner : [...corner]);
  brush.fill();
}
