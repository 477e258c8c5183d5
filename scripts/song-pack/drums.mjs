// The eight drums, from sines and noise. The noise comes from a seed, so every build makes the same bytes.

export const RATE = 48_000;

/** @typedef {(time: number) => number} Sound called for every sample in turn, with its seconds */

/** @param {number} seed @returns {Sound} */
function noise(seed) {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 31 - 1;
  };
}

/** A state-variable filter. @param {'band' | 'high'} kind @param {number} hz @param {number} q @param {Sound} sound @returns {Sound} */
function filtered(kind, hz, q, sound) {
  const g = Math.tan((Math.PI * hz) / RATE);
  let [first, second] = [0, 0];
  return (time) => {
    const high = (sound(time) - (1 / q + g) * first - second) / (1 + g / q + g * g);
    const band = g * high + first;
    first = g * high + band;
    second += 2 * g * band;
    return kind === 'band' ? band : high;
  };
}

/** @param {number} time @param {number} seconds */
const dying = (time, seconds) => (time < 0 ? 0 : Math.exp(-time / seconds));

/** A skin, whose pitch falls as it slackens. @param {number} from Hz @param {number} to @param {number} seconds @returns {Sound} */
const skin = (from, to, seconds) => (time) =>
  Math.sin(2 * Math.PI * (to * time + (from - to) * seconds * (1 - dying(time, seconds))));

/** Six partials that share no series, in a little noise. @param {number} seed @param {number} lowest Hz @returns {Sound} */
function metal(seed, lowest) {
  const hiss = noise(seed);
  /** @type {Sound} */
  const clang = (time) =>
    [317, 461, 587, 743, 919, 1153].reduce((sum, hz) => sum + Math.tanh(12 * Math.sin(2 * Math.PI * hz * time)), 0) / 6;
  return filtered('high', lowest, 0.9, (time) => clang(time) + 0.35 * hiss(time));
}

/** @param {Float64Array} samples @param {number} peak dBFS */
export function levelled(samples, peak) {
  const gain = 10 ** (peak / 20) / samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  return samples.map((sample) => sample * gain);
}

/** It ends in silence. @param {number} seconds @param {number} peak dBFS @param {Sound} sound */
function shot(seconds, peak, sound) {
  const length = Math.round(seconds * RATE);
  const fade = (/** @type {number} */ at) => Math.min(1, at / 12, (length - 1 - at) / (length / 5));
  return levelled(
    Float64Array.from({ length }, (_, at) => sound(at / RATE) * fade(at)),
    peak,
  );
}

export function makeDrums() {
  const [kick, snare, tom] = [skin(190, 54, 0.03), skin(260, 185, 0.015), skin(170, 104, 0.06)];
  const beater = filtered('band', 2600, 0.8, noise(1));
  const wires = filtered('band', 3200, 0.6, noise(2));
  const hands = filtered('band', 1300, 1.6, noise(3));
  const stick = filtered('band', 1500, 0.8, noise(4));
  const seeds = filtered('band', 6000, 1.4, noise(5));
  const [closed, open, crash] = [metal(6, 7500), metal(7, 6500), metal(8, 3500)];
  /** Three hands, then the room. @type {Sound} */
  const claps = (t) =>
    dying(t, 0.004) + dying(t - 0.011, 0.004) + dying(t - 0.023, 0.004) + 0.7 * dying(t - 0.032, 0.05);
  return {
    kick: shot(0.45, -2, (t) => Math.tanh(1.8 * kick(t) * dying(t, 0.11)) + 0.5 * beater(t) * dying(t, 0.005)),
    snare: shot(0.32, -3, (t) => 0.5 * snare(t) * dying(t, 0.04) + 2 * wires(t) * dying(t, 0.065)),
    hat: shot(0.1, -9, (t) => closed(t) * dying(t, 0.018)),
    'open-hat': shot(0.6, -9, (t) => open(t) * dying(t, 0.14)),
    clap: shot(0.3, -4, (t) => hands(t) * claps(t)),
    tom: shot(0.6, -4, (t) => tom(t) * dying(t, 0.14) + 0.5 * stick(t) * dying(t, 0.01)),
    shaker: shot(0.16, -11, (t) => seeds(t) * (1 - dying(t, 0.012)) * dying(t, 0.03)),
    cymbal: shot(2.2, -7, (t) => crash(t) * (0.6 * dying(t, 0.06) + dying(t, 0.5))),
  };
}
