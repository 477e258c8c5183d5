import type { LightingLook } from '../../../shared/lighting/show.ts';

type Levels = LightingLook[string];
type Rgb = readonly [red: number, green: number, blue: number];

const emitters: readonly (readonly [attribute: string, color: Rgb])[] = [
  ['red', [1, 0, 0]],
  ['green', [0, 1, 0]],
  ['blue', [0, 0, 1]],
  ['white', [1, 1, 1]],
  ['amber', [1, 0.6, 0]],
  ['uv', [0.35, 0, 0.8]],
];

/** A lamp that has only a dimmer. */
const TUNGSTEN: Rgb = [1, 0.9, 0.72];

/** Roughly what a light gives, for a swatch. A manual light counts as white, as bright as its highest channel. */
export function lightColor(levels: Levels = {}): string {
  const lit = emitters.filter(([attribute]) => levels[attribute] !== undefined);
  const intensity = levels.intensity ?? (lit.length > 0 ? 1 : Math.max(0, ...Object.values<number>(levels)));
  const mix = (part: 0 | 1 | 2) =>
    lit.length > 0
      ? lit.reduce((sum, [attribute, color]) => sum + (levels[attribute] ?? 0) * color[part], 0)
      : TUNGSTEN[part];
  const byte = (part: 0 | 1 | 2) => Math.round(Math.min(1, mix(part)) * intensity * 255);
  return `rgb(${byte(0)} ${byte(1)} ${byte(2)})`;
}

const MOST_SWATCHES = 12;

/** The colours of a look, each once, in the order of its lights. */
export const lookColors = (look: LightingLook): readonly string[] =>
  [...new Set(Object.values(look).map(lightColor))].slice(0, MOST_SWATCHES);

/** The colour of a channel that is one, lightened to be seen on a dark desk. */
export function emitterColor(attribute: string): string | undefined {
  const color = emitters.find(([name]) => name === attribute)?.[1];
  return color && `rgb(${color.map((part) => Math.round(85 + part * 160)).join(' ')})`;
}
