import { mixHexColors, parseHexColor, type Rgb } from './hex-color.ts';

/** What words need to be read from the last row. */
export const READABLE = 4;

/** The light of a colour's part, both 0 to 1. */
export const lightOf = (part: number): number => (part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4);

/** The part that all three of a grey need for so much light. */
export const greyOf = (light: number): number =>
  light <= 0.0031308 ? 12.92 * light : 1.055 * light ** (1 / 2.4) - 0.055;

const lights = Float32Array.from({ length: 256 }, (_, part) => lightOf(part / 255));

/** How light a colour is to the eye, 0 to 1. */
export function luminance(red: number, green: number, blue: number): number {
  return 0.2126 * (lights[red] ?? 1) + 0.7152 * (lights[green] ?? 1) + 0.0722 * (lights[blue] ?? 1);
}

const white: Rgb = [255, 255, 255];
export const luminanceOf = (color: string): number => luminance(...(parseHexColor(color) ?? white));

/** Of two luminances: 1 where they are the same, 21 between black and white. */
export const contrast = (a: number, b: number): number => (Math.max(a, b) + 0.05) / (Math.min(a, b) + 0.05);

/** The colour, lighter as far as it must be to be read on a ground of such a luminance. */
export function readableOn(ground: number, color: string): string {
  if (contrast(luminanceOf(color), ground) >= READABLE) return color;
  for (let share = 0.05; share < 1; share += 0.05) {
    const lighter = mixHexColors(color, '#ffffff', share);
    const light = luminanceOf(lighter);
    if (light > ground && contrast(light, ground) >= READABLE) return lighter;
  }
  return '#ffffff';
}
