// The LUTs that come with the program: each a function from a colour to a colour, both as a screen shows them.

/** @typedef {readonly [number, number, number]} Rgb */
/** @typedef {(color: Rgb) => Rgb} Step */
/** @typedef {{ names: readonly string[], collection: string, size: number, steps: readonly Step[] }} Look */

/** @param {(level: number, channel: 0 | 1 | 2, color: Rgb) => number} change @returns {Step} */
const each = (change) => (color) => [
  change(color[0], 0, color),
  change(color[1], 1, color),
  change(color[2], 2, color),
];

/** @param {number} level */
const unit = (level) => Math.min(1, Math.max(0, level));
/** @param {Rgb} color */
const luma = ([red, green, blue]) => 0.2126 * red + 0.7152 * green + 0.0722 * blue;

/** As a filter on the lens: light is multiplied, and white rolls off in place of clipping. @param {Rgb} gains */
const filter = (gains) =>
  each((level, channel) => {
    const light = level ** 2.2 * gains[channel];
    return (light / (1 + Math.max(0, gains[channel] - 1) * level ** 4.4)) ** (1 / 2.2);
  });

/** An S around the middle, or its reverse; black and white stay. @param {number} amount */
const contrast = (amount) => each((level) => level + amount * (level * level * (3 - 2 * level) - level));

/** @param {number} amount */
const saturation = (amount) => each((level, _, color) => luma(color) + (level - luma(color)) * amount);

/** The stronger a colour is, the more it changes: faces keep theirs. @param {number} amount */
const strongColors = (amount) =>
  each((level, _, color) => {
    const strength = (Math.max(...color) - Math.min(...color)) ** 2;
    return level + (level - luma(color)) * amount * strength;
  });

/** @param {number} black @param {number} white */
const levels = (black, white) => each((level) => black + (white - black) * level);

/** Opens the dark half. @param {number} amount */
const shadows = (amount) => each((level) => level + amount * level * (1 - level) ** 3);

/** Tints shadows and highlights apart; black and white stay. @param {Rgb} dark @param {Rgb} bright */
const splitTone = (dark, bright) =>
  each((level, channel, color) => {
    const light = luma(color);
    return level + 6.75 * light * (1 - light) * (dark[channel] * (1 - light) + bright[channel] * light);
  });

/** @param {Rgb} weights */
const grey = (weights) => each((_, __, color) => color[0] * weights[0] + color[1] * weights[1] + color[2] * weights[2]);

/** @param {string} collection @param {number} size @param {Record<string, readonly Step[]>} looks by their names */
const group = (collection, size, looks) =>
  Object.entries(looks).map(([names, steps]) => ({ names: names.split(' = '), collection, size, steps }));

/** Two corrections stand under two names: the one that a camera operator knows, and the one that says what it does. @type {readonly Look[]} */
export const shippedLooks = [
  ...group('Room light', 65, {
    'Tungsten to daylight = Cool down warm lamps': [filter([0.8, 0.97, 1.45])],
    'Daylight to tungsten = Warm up window light': [filter([1.25, 1, 0.7])],
    'Less green under fluorescent light': [filter([1.06, 0.88, 1.06])],
    'Tame strong LED colors': [strongColors(-0.45)],
    'Brighten a dim room': [filter([1.7, 1.7, 1.7]), shadows(0.3)],
  }),
  ...group('Speaker', 65, {
    'Clean and natural': [contrast(0.15), saturation(1.06)],
    'Gentle warmth': [filter([1.1, 1, 0.88]), contrast(0.1)],
    'Soft contrast': [contrast(-0.25), saturation(1.04)],
    'Open shadows': [shadows(0.9), saturation(1.08)],
  }),
  ...group('Worship', 65, {
    'Golden highlights': [contrast(0.2), splitTone([0.01, 0, -0.01], [0.06, 0.025, -0.06])],
    'Teal shadows, warm faces': [contrast(0.3), splitTone([-0.05, 0.01, 0.04], [0.04, 0.005, -0.04])],
    'Deep blue evening': [filter([0.72, 0.85, 1.1]), contrast(0.3), splitTone([-0.01, 0, 0.04], [0.02, 0.01, 0])],
    'Rich stage color': [contrast(0.4), saturation(1.25)],
    'Matte film': [contrast(0.3), saturation(0.85), levels(0.06, 0.95)],
  }),
  ...group('Seasons', 65, {
    'Advent violet': [contrast(0.15), splitTone([0.025, -0.02, 0.06], [0.01, 0, 0])],
    'Christmas candlelight': [filter([1.25, 0.98, 0.62]), contrast(0.25)],
    'Lent, muted': [saturation(0.55), contrast(0.2), filter([0.9, 0.9, 0.93])],
    'Easter morning, bright': [filter([1.4, 1.36, 1.25]), saturation(1.1), levels(0.02, 1)],
  }),
  ...group('Black and white', 33, {
    'Neutral black and white': [saturation(0)],
    'Hard black and white': [saturation(0), contrast(0.9)],
    'Portrait black and white': [grey([0.55, 0.4, 0.05]), contrast(0.2)],
    'Sepia print': [saturation(0), splitTone([0.05, 0.005, -0.05], [0.05, 0.01, -0.06]), levels(0.03, 0.97)],
  }),
];

/** @param {Look} look @param {Rgb} color */
export const applyLook = ({ steps }, color) => steps.reduce((sofar, step) => each(unit)(step(sofar)), color);

/** Written once: a table has nearly a million numbers, and four decimals give only so many. */
const numerals = Array.from({ length: 10_001 }, (_, step) => (step / 10_000).toFixed(4));

/** @param {Look} look */
export function cubeText(look) {
  const { size, names } = look;
  const rows = Array.from({ length: size ** 3 }, (_, point) => {
    const level = (/** @type {number} */ stride) => (Math.floor(point / stride) % size) / (size - 1);
    const color = applyLook(look, [level(1), level(size), level(size * size)]);
    return color.map((part) => numerals[Math.round(part * 10_000)]).join(' ');
  });
  return `TITLE "${names[0]}"\nLUT_3D_SIZE ${size}\n${rows.join('\n')}\n`;
}
