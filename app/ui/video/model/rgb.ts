/** Red, green and blue, as a rule from 0 to 1. */
export type Rgb = readonly [number, number, number];

export const eachChannel = (levelOf: (channel: 0 | 1 | 2) => number): Rgb => [levelOf(0), levelOf(1), levelOf(2)];

/** Of `#rrggbb`. */
export const hexToUnitRgb = (color: string): Rgb =>
  eachChannel((channel) => Number.parseInt(color.slice(1 + 2 * channel, 3 + 2 * channel), 16) / 255);
