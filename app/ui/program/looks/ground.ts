import { withOpacity } from '../../../shared/hex-color.ts';
import type { BackgroundStyle } from '../model/background-styles.ts';
import type { Size } from '../model/layer-media.ts';
import type { GroundLook } from '../scene/look.ts';
import { type Brush, paintGlow, shade, tint } from './brush.ts';

const night = '#05070b';
const green = '#42d392';
const gold = '#f6c85f';
const rose = '#ff7a90';
const blue = '#70a7ff';

type PaintStyle = (brush: Brush, color: string, size: Size) => void;

/** Colours from corner to corner, evenly spread. */
function diagonal(brush: Brush, { width, height }: Size, ...colors: readonly string[]): void {
  const ground = brush.createLinearGradient(0, 0, width, height);
  for (const [index, color] of colors.entries()) ground.addColorStop(index / (colors.length - 1), color);
  brush.fillStyle = ground;
  brush.fillRect(0, 0, width, height);
}

function beam(brush: Brush, color: string, strength: number, { width, height }: Size, angle: number): void {
  const [reach, spread] = [1.25 * height, 0.055 * width];
  brush.save();
  brush.translate(width / 2, 1.04 * height);
  brush.rotate(angle);
  const light = brush.createLinearGradient(0, 0, 0, -reach);
  light.addColorStop(0, withOpacity(color, strength));
  light.addColorStop(0.55, withOpacity(color, 0.35 * strength));
  light.addColorStop(1, withOpacity(color, 0));
  brush.fillStyle = light;
  // Many thin slices on top of each other: the beam is brightest along its middle and has no edge.
  for (let slice = 1; slice <= 12; slice += 1) {
    const [near, far] = [0.1 * spread * (slice / 12), spread * (slice / 12)];
    brush.globalAlpha = 1 / 9;
    brush.beginPath();
    brush.moveTo(-near, 0);
    brush.lineTo(-far * 2.1, -reach);
    brush.lineTo(far * 2.1, -reach);
    brush.lineTo(near, 0);
    brush.fill();
  }
  brush.restore();
}

/** Points of light on a grid, each in its own place. */
function points(brush: Brush, { width, height }: Size, grid: number, radius: number, strength: number): void {
  for (let row = 0; row * grid < height; row += 1) {
    for (let column = 0; column * grid < width; column += 1) {
      const chance = (salt: number): number => {
        const wave = Math.sin(column * 127.1 + row * 311.7 + grid + salt) * 43_758.5453;
        return wave - Math.floor(wave);
      };
      const [x, y] = [(column + chance(1)) * grid, (row + chance(2)) * grid];
      paintGlow(brush, '#ffffff', strength * (0.25 + 0.75 * chance(3)), x, y, radius * (0.7 + 0.8 * chance(4)));
    }
  }
}

const styles: Readonly<Record<BackgroundStyle, PaintStyle>> = {
  gradient: (brush, color, size) => diagonal(brush, size, shade(color, 0.28), shade(color, 0.68), night),
  solid: (brush, color, { width, height }) => {
    brush.fillStyle = shade(color, 0.45);
    brush.fillRect(0, 0, width, height);
  },
  mesh: (brush, color, size) => {
    const { width, height } = size;
    diagonal(brush, size, shade(color, 0.82), '#0b1120', night);
    paintGlow(brush, color, 0.7, 0.12 * width, -0.04 * height, 0.66 * width, 0.72 * height);
    paintGlow(brush, shade(color, 0.3), 0.34, 0.66 * width, -0.1 * height, 0.4 * width, 0.5 * height);
    paintGlow(brush, green, 0.46, 0.9 * width, 1.04 * height, 0.56 * width, 0.66 * height);
  },
  stripes: (brush, color, size) => {
    const { width, height } = size;
    diagonal(brush, size, shade(color, 0.5), shade(color, 0.84), night);
    brush.save();
    brush.translate(width / 2, height / 2);
    brush.rotate(-0.42);
    paintGlow(brush, tint(color, 0.2), 0.55, -0.1 * width, -0.47 * height, 0.8 * width, 0.16 * height);
    paintGlow(brush, color, 0.42, 0.12 * width, 0.46 * height, 0.8 * width, 0.11 * height);
    brush.restore();
  },
  aurora: (brush, color, size) => {
    const { width, height } = size;
    diagonal(brush, size, '#081020', '#0a1626', night);
    paintGlow(brush, green, 0.5, 0.16 * width, 1.02 * height, 0.56 * width, 0.6 * height);
    paintGlow(brush, color, 0.64, 0.82 * width, -0.02 * height, 0.62 * width, 0.62 * height);
  },
  'light-beams': (brush, color, size) => {
    const { width, height } = size;
    const ground = brush.createLinearGradient(0, 0, 0, height);
    ground.addColorStop(0, shade(color, 0.93));
    ground.addColorStop(0.6, '#0a0f1a');
    ground.addColorStop(1, shade(color, 0.66));
    brush.fillStyle = ground;
    brush.fillRect(0, 0, width, height);
    for (const [angle, strength] of [
      [-1.16, 0.5],
      [-0.9, 0.62],
      [-0.58, 0.34],
      [-0.2, 0.2],
      [0.22, 0.2],
      [0.6, 0.34],
      [0.93, 0.62],
      [1.18, 0.5],
    ] as const) {
      beam(brush, color, strength, size, angle);
    }
    paintGlow(brush, color, 0.5, width / 2, 1.04 * height, 0.42 * width, 0.34 * height);
    paintGlow(brush, '#ffffff', 0.12, width / 2, -0.05 * height, 0.6 * width, 0.4 * height);
  },
  prism: (brush, color, size) => {
    const { width, height } = size;
    diagonal(brush, size, '#0a0e18', shade(color, 0.8), shade(color, 0.6));
    paintGlow(brush, blue, 0.54, 0.1 * width, -0.02 * height, 0.5 * width, 0.64 * height);
    paintGlow(brush, rose, 0.5, 0.52 * width, 1.06 * height, 0.48 * width, 0.52 * height);
    paintGlow(brush, gold, 0.46, 0.92 * width, -0.02 * height, 0.46 * width, 0.6 * height);
  },
  particles: (brush, color, size) => {
    const { width, height } = size;
    diagonal(brush, size, '#090d18', '#070b14', night);
    paintGlow(brush, color, 0.5, 0.5 * width, -0.08 * height, 0.7 * width, 0.66 * height);
    points(brush, size, 90, 2.6, 0.5);
    points(brush, size, 130, 4, 0.7);
    points(brush, size, 110, 3, 0.55);
  },
  'stained-glass': (brush, color, size) => {
    const { width, height } = size;
    diagonal(brush, size, '#0d1020', '#0a0c16', night);
    paintGlow(brush, gold, 0.5, 0.14 * width, 0.02 * height, 0.44 * width, 0.6 * height);
    paintGlow(brush, color, 0.62, 0.9 * width, 0.9 * height, 0.5 * width, 0.74 * height);
    paintGlow(brush, '#ffffff', 0.2, 0.62 * width, -0.04 * height, 0.34 * width, 0.36 * height);
  },
  imported: (brush, color, { width, height }) => {
    brush.fillStyle = '#0b0e14';
    brush.fillRect(0, 0, width, height);
    brush.strokeStyle = shade(color, 0.5);
    brush.lineWidth = 4;
    brush.setLineDash([22, 16]);
    brush.strokeRect(24, 24, width - 48, height - 48);
    brush.setLineDash([]);
  },
  procedural: (brush, _, { width, height }) => {
    brush.fillStyle = night;
    brush.fillRect(0, 0, width, height);
  },
};

export function paintGround(brush: Brush, { style, color, strength }: GroundLook, size: Size): void {
  styles[style](brush, color, size);
  brush.fillStyle = withOpacity(night, 1 - strength);
  brush.fillRect(0, 0, size.width, size.height);
}
