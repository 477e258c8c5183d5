/*
 * Paints a countdown into its box in one pass: the plate, the label, the digits or a closing
 * message, and the bar last. Places and heights are shares of the box, while the size of the
 * digits comes from the look and shrinks only where the width is too small. Letters are set
 * between one save and restore, so that their shadow and opacity don't reach the bar.
 */
import { clamp } from '../../../shared/clamp.ts';
import { withOpacity } from '../../../shared/hex-color.ts';
import type { Size } from '../model/layer-media.ts';
import type { TimerLook } from '../scene/look.ts';
import type { TextFace } from '../scene/scene.ts';
import { type Brush, paintPanel, throwShadow } from './brush.ts';
import { measureFace } from './faces.ts';
import { blockHeight, fittedBlock, paintBlock, setFace } from './words.ts';

/** A label, the digits under it, and a bar that runs out. */
export function paintTimer(brush: Brush, look: TimerLook, { width, height }: Size): void {
  if (look.plate) {
    const corner = look.plate === 'pill' ? height / 2 : 0.08 * height;
    paintPanel(brush, 'rgb(5 10 20 / 0.8)', [0, 0, width, height], corner);
  }
  brush.save();
  // Without a plate the words stand on whatever is behind them, and the shadow sets them off.
  if (!look.plate) throwShadow(brush, 'rgb(5 7 11 / 0.7)', 14, 0, 3);
  const face: TextFace = { family: look.family, weight: 600, italic: false };
  const room = 0.9 * width;
  brush.fillStyle = look.color;
  // A label pushes the digits down: in a box 200 high their middle is at 112 instead of 96.
  const middle = (look.label ? 0.56 : 0.48) * height;
  if (look.label) {
    // As large as the digits let it be: a smaller one can't be read from the last row.
    const free = 2 * (middle - 0.36 * look.size - 0.21 * height);
    // Twice the way from the digits' top to just under the label's middle. With a height of 200
    // and digits of 150 that is 2 * (112 - 54 - 42) = 32, which lies between the bounds of 26 and
    // 40 and is taken.
    const wanted = clamp(free, 0.13 * height, 0.2 * height);
    const label = fittedBlock(look.label, face, wanted, { width: room, height: 0.24 * height });
    brush.globalAlpha = 0.86;
    paintBlock(brush, label, width / 2, 0.19 * height - blockHeight(label) / 2, 'center');
    brush.globalAlpha = 1;
  }
  const bold = { ...face, weight: 800 };
  if (look.message) {
    const message = fittedBlock(look.text, bold, 0.6 * look.size, { width: room, height: 0.52 * height });
    paintBlock(brush, message, width / 2, middle - blockHeight(message) / 2, 'center');
  } else {
    paintDigits(brush, look.text, bold, look.size, room, width / 2, middle);
  }
  brush.restore();
  if (look.progress === null) return;
  const bar = 0.025 * height;
  paintPanel(brush, withOpacity('#ffffff', 0.16), [0.08 * width, 0.9 * height, 0.84 * width, bar], bar / 2);
  paintPanel(brush, look.color, [0.08 * width, 0.9 * height, 0.84 * width * look.progress, bar], bar / 2);
}

/** Each digit in a place as wide as the widest one: a running clock doesn't tremble. */
function paintDigits(
  brush: Brush,
  text: string,
  face: TextFace,
  wanted: number,
  room: number,
  x: number,
  middle: number,
): void {
  // Widths are measured for a size of 1, so they can be added up first and scaled after.
  const digit = Math.max(...[...'0123456789'].map((sign) => measureFace(sign, face)));
  const places = [...text].map((sign) => ({ sign, width: /\d/.test(sign) ? digit : measureFace(sign, face) }));
  const ems = places.reduce((sum, { width }) => sum + width, 0);
  // With 2.1 ems and a room of 210 the digits get at most 100. The floor of 12 wins over the room,
  // so a very long text may stand out at the sides.
  const size = Math.max(12, Math.min(wanted, room / ems));
  setFace(brush, face, size);
  brush.textAlign = 'center';
  let left = x - (ems * size) / 2;
  for (const { sign, width } of places) {
    brush.fillText(sign, left + (width * size) / 2, middle + 0.36 * size);
    left += width * size;
  }
}
