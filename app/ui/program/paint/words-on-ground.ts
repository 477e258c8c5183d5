import { clamp } from '../../../shared/clamp.ts';
import { contrast, greyOf, lightOf, luminance, luminanceOf, READABLE } from '../../../shared/contrast.ts';
import { cleared, newCanvas } from '../looks/sheet.ts';
import type { StandingWords } from '../looks/standing-words.ts';
import type { Picture } from '../scene/picture.ts';
import { picture as whole } from '../scene/placement.ts';
import type { PicturePainter } from './picture-painter.ts';

/** However bright a ground is: with less of its light it would look switched off. */
export const LEAST_LIGHT = 0.6;
/** Words in a darker colour don't darken the ground any further, but become lighter themselves. */
const DARKEST_WORDS = 0.4;
/** What takes the place of the light that a ground gives up: '#05070b', as a grey. */
export const NIGHT = 0.027;

/** A ground on a small picture, whose pixels are as large as letters. */
export type SeenGround = Pick<ImageData, 'data' | 'width' | 'height'>;
const [columns, rows] = [96, 54];
const [sheet, readable] = [newCanvas(), newCanvas()];

/** What another site doesn’t let anybody read counts as bright. */
const bright: SeenGround = { data: new Uint8ClampedArray(4).fill(255), width: 1, height: 1 };

export function seeGround(painter: PicturePainter, ground: Picture): SeenGround {
  painter.paint(cleared(sheet, columns, rows), ground);
  // By way of a second one: to read a canvas, a graphics processor would hand over all that was painted on it.
  const context = cleared(readable, columns, rows, { willReadFrequently: true });
  context.drawImage(sheet, 0, 0);
  try {
    return context.getImageData(0, 0, columns, rows);
  } catch {
    return bright;
  }
}

/** The luminances of the darkest and the brightest twentieth of what lies behind words. */
export type Lights = { readonly dark: number; readonly bright: number };

export function lightsBehind({ places }: Pick<StandingWords, 'places'>, { data, width, height }: SeenGround): Lights {
  const scale = width / whole.width;
  const lights: number[] = [];
  for (const place of places) {
    const [left, top] = [Math.max(0, Math.floor(place.x * scale)), Math.max(0, Math.floor(place.y * scale))];
    const right = Math.min(width, Math.ceil((place.x + place.width) * scale));
    const bottom = Math.min(height, Math.ceil((place.y + place.height) * scale));
    for (let y = top; y < bottom; y += 1) {
      for (let x = left; x < right; x += 1) {
        const at = 4 * (y * width + x);
        lights.push(luminance(data[at] ?? 0, data[at + 1] ?? 0, data[at + 2] ?? 0));
      }
    }
  }
  lights.sort((a, b) => a - b);
  const twentieth = Math.floor(lights.length / 20);
  return { dark: lights[twentieth] ?? 0, bright: lights.at(-1 - twentieth) ?? 0 };
}

/** A luminance as it is seen through whatever stands before it, when its ground has a share of its light. */
const dimmed = (light: number, share: number): number => lightOf(NIGHT + share * (greyOf(light) - NIGHT));

const ownLight = ({ color, light }: StandingWords, least = 0): number => Math.max(least, luminanceOf(color)) * light;

/** The contrast of words on a ground that has a share of its light. Dark ones may stand on a light ground. */
export function contrastOn(words: StandingWords, { dark, bright }: Lights, share: number): number {
  const own = ownLight(words);
  const below = dimmed(dark, share * words.open);
  return contrast(own, own < below ? below : dimmed(bright, share * words.open));
}

/** The share of its light with which a ground lets words be read: as much as can be, and never less than the least. */
export function lightFor(words: StandingWords, seen: Lights): number {
  if (words.isHeading || contrastOn(words, seen, 1) >= READABLE) return 1;
  const allowed = greyOf(Math.max(0, (ownLight(words, DARKEST_WORDS) + 0.05) / READABLE - 0.05));
  return clamp((allowed - NIGHT) / (words.open * Math.max(0.001, greyOf(seen.bright) - NIGHT)), LEAST_LIGHT, 1);
}

/** Steps of contrast: so near to each other, all windows and each TAKE have the same colours. */
const STEP = 1.25;

/** The luminance that words have to stand out from. Those that a motion dims need more of their own. */
export function groundOf(words: StandingWords, seen: Lights, share: number): number {
  const isDarkOnLight = ownLight(words) < dimmed(seen.dark, share) && contrastOn(words, seen, share) >= READABLE;
  const ground = dimmed(isDarkOnLight ? seen.dark : seen.bright, share * words.open);
  const steps = Math.log((ground + 0.05) / words.light / 0.05) / Math.log(STEP);
  return 0.05 * STEP ** (isDarkOnLight ? Math.floor(steps) : Math.ceil(steps)) - 0.05;
}
