import { withOpacity } from '../../../shared/hex-color.ts';
import type { Size } from '../model/layer-media.ts';
import type { SymbolLook, SymbolName } from '../scene/look.ts';
import { type Brush, paintGlow, shade, tint } from './brush.ts';

/** Drawn on a square of 100 x 100. `cut` is taken out of `fill`. */
type Outline = { readonly fill: string; readonly cut?: string; readonly shine?: string };

const disc = (x: number, y: number, radius: number): string =>
  `M${x - radius} ${y}a${radius} ${radius} 0 1 1 ${2 * radius} 0a${radius} ${radius} 0 1 1 ${-2 * radius} 0Z`;
const bar = (x: number, y: number, width: number, height: number, corner = 0): string =>
  `M${x + corner} ${y}h${width - 2 * corner}a${corner} ${corner} 0 0 1 ${corner} ${corner}v${height - 2 * corner}` +
  `a${corner} ${corner} 0 0 1 ${-corner} ${corner}h${2 * corner - width}a${corner} ${corner} 0 0 1 ${-corner} ${-corner}` +
  `v${2 * corner - height}a${corner} ${corner} 0 0 1 ${corner} ${-corner}Z`;

export const outlines: Readonly<Record<SymbolName, Outline>> = {
  cross: { fill: bar(43.5, 6, 13, 88, 4) + bar(21, 30, 58, 13, 4) },
  dove: {
    fill:
      'M6 50L15 45.5C18 38.5 25 35.5 31.5 38C38 40.5 42 46 49 49C60 53 74 52 95 44C91 50 88 53 84 55.5C89 57 92 59 95 62.5' +
      'C82 66 73 67 65 71C55 76 41 78 30 71C21 65 17 58 15 52.5Z' +
      'M41 43C40 28 47 13 64 5C63 9 63.5 12 65 15C69 13 73 12.5 78 13C75 16 74 19 74 22C78 22 81 23 84 25' +
      'C76 29 71 34 66 40C62 44 57 47 52 47.5C47 47 43 45.5 41 43Z',
    cut: disc(24, 46, 2.2),
  },
  bible: {
    fill:
      'M24 10H74A6 6 0 0 1 80 16V78H28A4.5 4.5 0 0 0 28 87H80V92H27A9 9 0 0 1 18 83V16A6 6 0 0 1 24 10Z' +
      bar(29, 81.7, 51, 1.6),
    cut: bar(46.5, 24, 7, 34, 1.5) + bar(38, 32.5, 24, 7, 1.5),
  },
  crown: {
    fill:
      'M12 30L30 52L33 24L44 48L50 15L56 48L67 24L70 52L88 30L81 74H19Z' +
      bar(19, 80, 62, 9, 1) +
      disc(12, 27, 4) +
      disc(33, 21, 4) +
      disc(50, 12, 4.5) +
      disc(67, 21, 4) +
      disc(88, 27, 4),
  },
  flame: {
    fill: 'M52 6C56 22 76 32 76 58C76 78 65 94 50 94C35 94 24 79 24 61C24 50 29 43 34 36C36 43 38 46 42 48C40 33 44 18 52 6Z',
    shine: 'M50 88C41 88 36 80 37 71C38 63 45 59 50 50C56 59 64 64 63 73C62 82 58 88 50 88Z',
  },
  communion: {
    fill:
      'M24 38H76C77 58 66 69 54 71.5V84C61 85 66 88 68 93H32C34 88 39 85 46 84V71.5C34 69 23 58 24 38Z' +
      disc(50, 20, 12),
    cut: bar(48.8, 13, 2.4, 14) + bar(43, 18.8, 14, 2.4),
  },
  water: {
    fill: 'M50 6C62 26 78 42 78 62C78 80 66 94 50 94C34 94 22 80 22 62C22 42 38 26 50 6Z',
    shine: 'M33 61C33 73 40 82 51 84C44 87 28 80 28 64C28 57 31 51 35 46C34 51 33 56 33 61Z',
  },
  palm: {
    fill:
      'M47.5 52C48 66 47 80 43 94H51C54 80 54 66 52.5 52Z' +
      'M50 53C36 65 17 58 7 43C22 35 42 36 50 53ZM50 53C37 47 26 28 28 12C43 18 55 38 50 53Z' +
      'M50 53C63 47 74 28 72 12C57 18 45 38 50 53ZM50 53C64 65 83 58 93 43C78 35 58 36 50 53Z',
  },
  star: {
    fill: 'M50 8L61.2 37.9L92.8 39.1L67.9 58.8L76.5 89.4L50 71.8L23.5 89.4L32.1 58.8L7.2 39.1L38.8 37.9Z',
  },
};

const FRAME = 1.5;

export const symbolSide = ({ width, height }: Size): number => Math.min(220, Math.max(72, 0.3 * width), height);

/** A symbol in the middle of its framed box, in a light of its own colour. */
export function paintSymbol(brush: Brush, { name, color }: SymbolLook, { width, height }: Size): void {
  const side = symbolSide({ width, height });
  brush.save();
  brush.translate((width - side) / 2, (height - side) / 2);
  brush.scale(side / 100, side / 100);
  paintOutline(brush, outlines[name], color);
  brush.restore();
  brush.save();
  brush.globalCompositeOperation = 'destination-over';
  paintGlow(brush, color, 0.2, width / 2, height / 2, 1.1 * side);
  brush.strokeStyle = withOpacity(tint(color, 0.5), 0.28);
  brush.lineWidth = FRAME;
  brush.beginPath();
  brush.roundRect(FRAME / 2, FRAME / 2, width - FRAME, height - FRAME, 14);
  brush.stroke();
  brush.restore();
}

function paintOutline(brush: Brush, { fill, cut, shine }: Outline, color: string): void {
  const light = brush.createLinearGradient(20, 0, 70, 100);
  light.addColorStop(0, tint(color, 0.32));
  light.addColorStop(0.5, color);
  light.addColorStop(1, shade(color, 0.16));
  brush.fillStyle = light;
  brush.fill(new Path2D(fill));
  if (shine) {
    brush.fillStyle = tint(color, 0.62);
    brush.fill(new Path2D(shine));
  }
  if (cut) {
    brush.globalCompositeOperation = 'destination-out';
    brush.fill(new Path2D(cut));
  }
}
