import { clamp } from './clamp.ts';

/** Red, green and blue, 0 to 255. */
export type Rgb = readonly [number, number, number];

/** The parts of `#rrggbb`; nothing for any other text. */
export function parseHexColor(text: string): Rgb | undefined {
  const digits = text.trim().replace('#', '');
  if (!/^[0-9a-f]{6}$/i.test(digits)) return undefined;
  const all = Number.parseInt(digits, 16);
  return [all >> 16, (all >> 8) & 255, all & 255];
}

export function hexColor(rgb: Rgb): string {
  return `#${rgb
    .map((part) =>
      Math.round(clamp(part, 0, 255))
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;
}

/** From `a` (0) to `b` (1). What is no colour can't be mixed: it changes half way. */
export function mixHexColors(a: string, b: string, fraction: number): string {
  const [from, to] = [parseHexColor(a), parseHexColor(b)];
  if (!from || !to) return fraction < 0.5 ? a : b;
  const share = clamp(fraction, 0, 1);
  const part = (index: 0 | 1 | 2): number => from[index] + (to[index] - from[index]) * share;
  return hexColor([part(0), part(1), part(2)]);
}

/** A neighbouring colour; the angle in degrees tells how far. */
export function shiftHue(color: string, angle: number): string {
  const rgb = parseHexColor(color);
  if (!rgb) return color;
  const shift = Math.round(((angle % 360) / 360) * 42);
  return hexColor([rgb[0] + shift, rgb[1] - shift / 2, rgb[2] + shift / 3]);
}

/** `#rrggbb` that lets through what lies behind it. */
export function withOpacity(color: string, opacity: number): string {
  return `${color}${Math.round(255 * clamp(opacity, 0, 1))
    .toString(16)
    .padStart(2, '0')}`;
}
