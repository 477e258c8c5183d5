import { withOpacity } from '../../../shared/hex-color.ts';
import type { Size } from '../model/layer-media.ts';
import type { LightLook } from '../scene/look.ts';
import { type Brush, paintGlow, tint } from './brush.ts';

type PaintLight = (brush: Brush, color: string, size: Size) => void;

const lights: Readonly<Record<string, PaintLight>> = {
  spotlight: (brush, color, { width, height }) => {
    brush.fillStyle = withOpacity('#05070b', 0.22);
    brush.fillRect(0, 0, width, height);
    paintGlow(brush, tint(color, 0.3), 0.42, 0.5 * width, 0.45 * height, 0.46 * width, 0.62 * height);
  },
  vignette: (brush, _, { width, height }) => {
    brush.save();
    brush.scale(1, height / width);
    const reach = 0.72 * width;
    const edge = brush.createRadialGradient(width / 2, width / 2, 0.42 * reach, width / 2, width / 2, reach);
    edge.addColorStop(0, withOpacity('#05070b', 0));
    edge.addColorStop(0.5, withOpacity('#05070b', 0.32));
    edge.addColorStop(1, withOpacity('#05070b', 0.86));
    brush.fillStyle = edge;
    brush.fillRect(0, 0, width, width);
    brush.restore();
  },
  'atmospheric-effects': (brush, _, { width, height }) => {
    paintGlow(brush, '#ffffff', 0.12, 0.28 * width, 0.3 * height, 0.44 * width, 0.5 * height);
    paintGlow(brush, '#8fb8ff', 0.14, 0.74 * width, 0.7 * height, 0.46 * width, 0.5 * height);
  },
  'light-effects': (brush, color, { width, height }) => {
    paintGlow(brush, '#ffffff', 0.3, 0.36 * width, 0.34 * height, 0.1 * width, 0.5 * height);
    paintGlow(brush, tint(color, 0.2), 0.34, 0.6 * width, 0.46 * height, 0.3 * width, 0.6 * height);
  },
  'energy-effects': (brush, color, { width, height }) =>
    paintGlow(brush, tint(color, 0.25), 0.6, 0.5 * width, 0.5 * height, 0.4 * width, 0.62 * height),
  'water-effects': (brush, _, { width, height }) => {
    const tide = brush.createLinearGradient(0, 0.3 * height, 0, height);
    tide.addColorStop(0, withOpacity('#3b82f6', 0));
    tide.addColorStop(1, withOpacity('#3b82f6', 0.26));
    brush.fillStyle = tide;
    brush.fillRect(0, 0, width, height);
    brush.lineWidth = 3;
    for (let ring = 1; ring <= 7; ring += 1) {
      brush.strokeStyle = withOpacity('#cfe4ff', 0.34 * (1 - ring / 8));
      brush.beginPath();
      brush.ellipse(0.5 * width, 0.78 * height, 0.07 * width * ring, 0.055 * height * ring, 0, 0, 2 * Math.PI);
      brush.stroke();
    }
  },
  'fire-effects': (brush, _, { width, height }) => {
    for (const [x, color, strength] of [
      [0.2, '#ff6a1f', 0.5],
      [0.5, '#ffb02e', 0.52],
      [0.8, '#ff6a1f', 0.5],
      [0.36, '#ffd54a', 0.3],
      [0.66, '#ffd54a', 0.3],
    ] as const) {
      paintGlow(brush, color, strength, x * width, 1.04 * height, 0.24 * width, 0.52 * height);
    }
  },
  'abstract-motion': (brush, color, { width, height }) => {
    const sweep = brush.createConicGradient(0, width / 2, height / 2);
    for (const [at, strength] of [
      [0, 0.42],
      [0.16, 0],
      [0.5, 0.26],
      [0.66, 0],
      [1, 0.42],
    ] as const) {
      sweep.addColorStop(at, withOpacity(color, strength));
    }
    brush.fillStyle = sweep;
    brush.fillRect(0, 0, width, height);
  },
  'geometric-motion': (brush, color, { width, height }) => {
    paintGlow(brush, color, 0.34, 0.3 * width, 0.4 * height, 0.3 * width, 0.5 * height);
    paintGlow(brush, '#8fb8ff', 0.28, 0.72 * width, 0.6 * height, 0.28 * width, 0.46 * height);
  },
  'sci-fi': (brush, color, { width, height }) => {
    paintGlow(brush, '#2ee6c8', 0.28, 0.28 * width, 0.66 * height, 0.28 * width, 0.46 * height);
    paintGlow(brush, color, 0.34, 0.74 * width, 0.34 * height, 0.3 * width, 0.5 * height);
  },
  nature: (brush, color, { width, height }) => {
    paintGlow(brush, color, 0.34, 0.5 * width, 0, 0.56 * width, 0.56 * height);
    const meadow = brush.createLinearGradient(0, 0.45 * height, 0, height);
    meadow.addColorStop(0, withOpacity('#2f9e5f', 0));
    meadow.addColorStop(1, withOpacity('#2f9e5f', 0.34));
    brush.fillStyle = meadow;
    brush.fillRect(0, 0, width, height);
  },
  // Particles, each in a small box of its own.
  disc: (brush, color, { width, height }) => {
    const radius = width / 2;
    const spark = brush.createRadialGradient(radius, radius, 0.4 * radius, radius, radius, radius);
    spark.addColorStop(0, color);
    spark.addColorStop(1, withOpacity(color, 0));
    brush.fillStyle = spark;
    brush.scale(1, height / width);
    brush.fillRect(0, 0, width, width);
  },
  drop: (brush, color, { width, height }) => {
    const fall = brush.createLinearGradient(0, 0, 0, height);
    fall.addColorStop(0, withOpacity(color, 0));
    fall.addColorStop(1, color);
    brush.fillStyle = fall;
    brush.beginPath();
    brush.ellipse(width / 2, height / 2, width / 2, height / 2, 0, 0, 2 * Math.PI);
    brush.fill();
  },
  square: (brush, color, { width, height }) => {
    brush.strokeStyle = color;
    brush.lineWidth = 2;
    brush.strokeRect(2, 2, width - 4, height - 4);
  },
};

export function paintLight(brush: Brush, { light, color, isSoft }: LightLook, { width, height }: Size): void {
  lights[light]?.(brush, color, { width, height });
  if (!isSoft) return;
  brush.save();
  brush.globalCompositeOperation = 'destination-in';
  paintGlow(brush, '#000000', 1, width / 2, height / 2, width / 2, height / 2);
  brush.restore();
}
