import type { Backdrop } from '../scene/scene.ts';
import type { Brush } from './brush.ts';

/** Paints the ground over the whole canvas. */
export function paintBackdrop(context: Brush, { colors, glow }: Backdrop): void {
  const { width, height } = context.canvas;
  const ground = context.createLinearGradient(0, 0, width, height);
  ground.addColorStop(0, colors[0]);
  ground.addColorStop(0.48, colors[1]);
  ground.addColorStop(1, colors[2]);
  context.fillStyle = ground;
  context.fillRect(0, 0, width, height);
  if (!glow) return;
  paintGlow(context, glow, 0.2 * width, 0.1 * height, 0.26 * width);
  paintGlow(context, glow, 0.84 * width, 0.88 * height, 0.22 * width);
}

/** A disc of light whose edge is soft: a hard one would cut through the words that cross it. */
function paintGlow(context: Brush, color: string, x: number, y: number, radius: number): void {
  const reach = 2 * radius;
  const light = context.createRadialGradient(x, y, 0, x, y, reach);
  for (let step = 0; step <= 16; step += 1) {
    const strength = 0.24 * Math.cos((step / 16) * (Math.PI / 2)) ** 2;
    light.addColorStop(step / 16, `rgb(from ${color} r g b / ${strength})`);
  }
  context.fillStyle = light;
  context.fillRect(x - reach, y - reach, 2 * reach, 2 * reach);
}
