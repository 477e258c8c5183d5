// What backgrounds are painted with. Every stroke adds light to a small picture, and repeats itself after one turn.

/** Soft pictures lose nothing by being painted small; the encoder enlarges them. */
export const WIDTH = 640;
export const HEIGHT = 360;

const POINTS = WIDTH * HEIGHT;
const TAU = 2 * Math.PI;

/**
 * Paints into linear light: red, green and blue of each point. `turn` runs from 0 to 1 in one loop. Places are parts of
 * the picture's width and height, sizes parts of its height.
 * @typedef {(light: Float32Array, turn: number) => void} Stroke
 * @typedef {readonly [number, number, number]} Tint
 */

/** @param {string} hex @returns {Tint} */
function tintOf(hex) {
  const part = (/** @type {number} */ at) => (Number.parseInt(hex.slice(at, at + 2), 16) / 255) ** 2.2;
  return [part(1), part(3), part(5)];
}

/** @param {Float32Array} light @param {number} point @param {Tint} tint @param {number} amount */
function add(light, point, tint, amount) {
  const at = point * 3;
  light[at] = (light[at] ?? 0) + tint[0] * amount;
  light[at + 1] = (light[at + 1] ?? 0) + tint[1] * amount;
  light[at + 2] = (light[at + 2] ?? 0) + tint[2] * amount;
}

/** The same numbers for the same seed, so that every computer makes the same picture. @param {number} seed */
function dice(seed) {
  let state = seed * 7919 + 1;
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}

/** Swings between -1 and 1. @param {number} turns */
const swing = (turns) => Math.sin(TAU * turns);
/** @param {number} distance */
const bell = (distance) => Math.exp(-distance * distance);
/** @param {number} length @param {(part: number) => number} value */
const table = (length, value) => Float32Array.from({ length }, (_, index) => value(index / length));

/** The ground of every picture, from top to bottom. @param {string[]} colours @returns {Stroke} */
export function sky(...colours) {
  const tints = colours.map(tintOf);
  const ground = new Float32Array(POINTS * 3);
  for (let point = 0; point < POINTS; point++) {
    const place = (Math.floor(point / WIDTH) / HEIGHT) * (tints.length - 1);
    const shares = tints.map((_, index) => bell((place - index) * 1.3));
    const whole = shares.reduce((sum, share) => sum + share);
    for (const [index, tint] of tints.entries()) add(ground, point, tint, (shares[index] ?? 0) / whole);
  }
  return (light) => light.set(ground);
}

/**
 * A wide light that wanders in a small circle and breathes.
 * @param {string} colour
 * @param {{ x: number, y: number, wide: number, high?: number, gain: number, wander?: number, phase?: number }} place
 * @returns {Stroke}
 */
export function glow(colour, { x, y, wide, high = wide, gain, wander = 0.04, phase = 0 }) {
  const tint = tintOf(colour);
  return (light, turn) => {
    const [left, top] = [x + wander * swing(turn + phase), y + wander * swing(turn + phase + 0.25)];
    const across = table(WIDTH, (part) => bell(((part - left) * WIDTH) / HEIGHT / wide));
    for (let row = 0; row < HEIGHT; row++) {
      const amount = gain * (1 + 0.15 * swing(turn + phase * 3)) * bell((row / HEIGHT - top) / high);
      if (amount < 1e-4) continue;
      for (let column = 0; column < WIDTH; column++) {
        add(light, row * WIDTH + column, tint, amount * (across[column] ?? 0));
      }
    }
  };
}

/**
 * Specks out of focus. Each comes, travels and fades within one turn. `edge`: 1 is all blur, near 0 a lens's disc.
 * @param {string[]} colours
 * @param {{ count: number, size: number, gain: number, edge?: number, rise?: number, drift?: number, below?: number, above?: number }} kind
 * @returns {Stroke}
 */
export function motes(colours, { count, size, gain, edge = 1, rise = 0, drift = 0, below = 0, above = 1 }) {
  const roll = dice(count);
  const specks = Array.from({ length: count }, (_, index) => ({
    tint: tintOf(colours[index % colours.length] ?? '#ffffff'),
    x: roll(),
    y: below + (above - below) * roll(),
    near: 0.4 + 0.6 * roll() ** 2,
    born: roll(),
    amount: gain * (0.3 + 0.7 * roll()),
  }));
  return (light, turn) => {
    for (const { tint, x, y, near, born, amount } of specks) {
      const age = (turn + born) % 1;
      const left = (x + (age - 0.5) * drift * near + (rise / 20) * swing(age + x * 9)) * WIDTH;
      const top = (y - (age - 0.5) * rise * near) * HEIGHT;
      const radius = size * near * HEIGHT + 1;
      const shine = amount * Math.sin(Math.PI * age) ** 2;
      const [lastRow, lastColumn] = [Math.min(HEIGHT, top + radius), Math.min(WIDTH, left + radius)];
      for (let row = Math.max(0, Math.ceil(top - radius)); row < lastRow; row++) {
        for (let column = Math.max(0, Math.ceil(left - radius)); column < lastColumn; column++) {
          const inside = Math.min(1, (1 - Math.sqrt((column - left) ** 2 + (row - top) ** 2) / radius) / edge);
          if (inside > 0) add(light, row * WIDTH + column, tint, shine * inside * inside * (3 - 2 * inside));
        }
      }
    }
  };
}

/**
 * A band of light along a slow wave: sharp below, trailing off upwards. `folds` gives it the streaks of a curtain.
 * @param {string} colour
 * @param {{ y: number, slope?: number, height: number, trail: number, hem: number, gain: number, folds?: number, phase?: number }} band
 * @returns {Stroke}
 */
export function veil(colour, { y, slope = 0, height, trail, hem, gain, folds = 0, phase = 0 }) {
  const tint = tintOf(colour);
  const STEPS = 4096;
  const profile = table(STEPS, (part) => {
    const above = part * 2 - 0.5;
    return Math.exp(-Math.max(0, above) / trail) / (1 + Math.exp(-above / hem));
  });
  return (light, turn) => {
    for (let column = 0; column < WIDTH; column++) {
      const x = column / WIDTH;
      const wave = swing(x * 0.8 + phase) + 0.35 * swing(x * 1.3 - turn + phase * 2) + 0.12 * swing(x * 2.9 + turn);
      const line = y + slope * (x - 0.5) + height * wave;
      const streaks = 0.5 * swing(x * 7 + turn + phase) + 0.3 * swing(x * 17 - turn) + 0.2 * swing(x * 41 + 2 * turn);
      const amount = gain * (0.6 + 0.4 * swing(x * 0.7 + turn + phase * 5)) * (1 + folds * streaks);
      for (let row = 0; row < HEIGHT; row++) {
        const step = Math.floor(((line - row / HEIGHT + 0.5) / 2) * STEPS);
        if (step >= 0 && step < STEPS) add(light, row * WIDTH + column, tint, amount * (profile[step] ?? 0));
      }
    }
  };
}

/**
 * Shafts of light from one place, mostly outside the picture.
 * @param {string} colour
 * @param {{ x: number, y: number, reach: number, gain: number }} source
 * @returns {Stroke}
 */
export function rays(colour, { x, y, reach, gain }) {
  const tint = tintOf(colour);
  const STEPS = 8192;
  const [angles, fading] = [new Uint16Array(POINTS), new Float32Array(POINTS)];
  for (let point = 0; point < POINTS; point++) {
    const [right, down] = [((point % WIDTH) - x * WIDTH) / HEIGHT, Math.floor(point / WIDTH) / HEIGHT - y];
    const distance = Math.hypot(right, down);
    angles[point] = Math.floor((Math.atan2(right, down) / TAU + 1) * STEPS) % STEPS;
    fading[point] = gain * Math.exp(-distance / reach) * (1 - bell(distance * 5));
  }
  return (light, turn) => {
    const shafts = table(STEPS, (angle) => {
      const sum =
        swing(angle * 13 + 0.1 * swing(turn)) + 0.7 * swing(angle * 29 + turn) + 0.4 * swing(angle * 67 - turn);
      return (0.55 + sum / 4.2) ** 2;
    });
    for (let point = 0; point < POINTS; point++) {
      add(light, point, tint, (fading[point] ?? 0) * (shafts[angles[point] ?? 0] ?? 0));
    }
  };
}

/** Smooth unevenness between 0 and 1, `cells` of it across the picture. @param {number} seed @param {number} cells */
function unevenness(seed, cells) {
  const roll = dice(seed);
  const knots = table(4096, roll);
  const knot = (/** @type {number} */ x, /** @type {number} */ y) => knots[(x & 63) * 64 + (y & 63)] ?? 0;
  const ease = (/** @type {number} */ part) => part * part * (3 - 2 * part);
  /** @param {number} x @param {number} y */
  const octave = (x, y) => {
    const [column, row] = [Math.floor(x), Math.floor(y)];
    const [right, down] = [ease(x - column), ease(y - row)];
    const along = (/** @type {number} */ at) => knot(column, at) * (1 - right) + knot(column + 1, at) * right;
    return along(row) * (1 - down) + along(row + 1) * down;
  };
  return (/** @type {number} */ x, /** @type {number} */ y) =>
    [1, 2.1, 4.3, 8.9, 17.7].reduce((sum, fine) => sum + octave(x * cells * fine + fine, y * cells * fine) / fine, 0) /
    1.88;
}

/**
 * Haze that billows in place: three still clouds, each rising as another sinks.
 * @param {string} colour
 * @param {{ seed: number, y: number, high: number, gain: number, flat?: number }} bank
 * @returns {Stroke}
 */
export function haze(colour, { seed, y, high, gain, flat = 1 }) {
  const tint = tintOf(colour);
  const [shape, warp] = [unevenness(seed, 3), unevenness(seed + 50, 2)];
  const [body, first, second] = [0, 7, 13].map((offset) =>
    Float32Array.from({ length: POINTS }, (_, point) => {
      const [x, down] = [(point % WIDTH) / WIDTH, (Math.floor(point / WIDTH) / WIDTH) * flat];
      const bent = 0.25 * warp(x, down);
      return shape(x + bent + offset, down + bent) - 0.5;
    }),
  );
  return (light, turn) => {
    const [one, other] = [0.4 * swing(turn), 0.4 * swing(turn + 0.25)];
    for (let row = 0; row < HEIGHT; row++) {
      const amount = gain * bell((row / HEIGHT - y) / high);
      for (let point = row * WIDTH; point < (row + 1) * WIDTH; point++) {
        const thick = 0.5 + 1.5 * ((body?.[point] ?? 0) + one * (first?.[point] ?? 0) + other * (second?.[point] ?? 0));
        if (thick > 0) add(light, point, tint, amount * thick * thick * thick);
      }
    }
  };
}

/**
 * A ridge that covers what lies behind it, with mist at its foot.
 * @param {string} colour @param {string} mist
 * @param {{ seed: number, y: number, height: number }} ridge
 * @returns {Stroke}
 */
export function hills(colour, mist, { seed, y, height }) {
  const [tint, mistTint] = [tintOf(colour), tintOf(mist)];
  const shape = unevenness(seed, 3);
  const crest = table(WIDTH, (x) => (y + height * 2 * (shape(x, 0.4) - 0.5)) * HEIGHT);
  return (light, turn) => {
    for (let column = 0; column < WIDTH; column++) {
      const top = crest[column] ?? 0;
      const misty = 0.75 + 0.25 * swing((column / WIDTH) * 1.2 - turn + seed / 7);
      for (let row = Math.max(0, Math.floor(top - 1)); row < HEIGHT; row++) {
        const [point, cover] = [row * WIDTH + column, Math.min(1, Math.max(0, (row + 1 - top) / 1.6))];
        for (let at = point * 3; at < point * 3 + 3; at++) light[at] = (light[at] ?? 0) * (1 - cover);
        add(light, point, tint, cover);
        add(light, point, mistTint, cover * misty * Math.min(1, ((row - top) / HEIGHT / 0.2) ** 2));
      }
    }
  };
}

/** Everything below the horizon becomes calm water that mirrors the sky. @param {number} horizon @returns {Stroke} */
export function water(horizon) {
  const first = Math.round(horizon * HEIGHT);
  return (light, turn) => {
    for (let row = first; row < HEIGHT; row++) {
      const near = (row - first) / (HEIGHT - first);
      const far = 1 / (near + 0.22);
      for (let column = 0; column < WIDTH; column++) {
        const x = (column / WIDTH - 0.5) * far;
        const ripple =
          swing(far * 5 + x * 0.9 + turn * 2) +
          0.7 * swing(far * 8.3 - x * 1.7 + turn * 3) +
          0.4 * swing(far * 14 + x * 3.1 - turn);
        const mirrored = first - 1 - (row - first) * 0.9 + ripple * (3 + 16 * near);
        const source = (Math.min(first - 1, Math.max(0, Math.round(mirrored))) * WIDTH + column) * 3;
        const [at, shine] = [(row * WIDTH + column) * 3, (0.62 - 0.3 * near) * (1 + 0.16 * ripple * near ** 0.4)];
        for (let part = 0; part < 3; part++) light[at + part] = (light[source + part] ?? 0) * shine;
      }
    }
  };
}

const SHADES = 1 << 16;
const BRIGHTEST = 4;
/** Bright light is eased, as film does it, so that white words stay the brightest thing. */
const shades = Uint16Array.from({ length: SHADES }, (_, index) => {
  const light = (index / SHADES) * BRIGHTEST;
  return 65535 * (light / (1 + light * 1.2)) ** (1 / 2.2);
});

/** One frame, 16 bits a colour: eight would show steps in the dark. @param {readonly Stroke[]} strokes @param {number} turn */
export function paintFrame(strokes, turn) {
  const light = new Float32Array(POINTS * 3);
  for (const stroke of strokes) stroke(light, turn);
  const frame = new Uint16Array(light.length);
  for (let at = 0; at < light.length; at++) {
    frame[at] = shades[Math.min(SHADES - 1, Math.floor(((light[at] ?? 0) / BRIGHTEST) * SHADES))] ?? 0;
  }
  return frame;
}
