/*
 * Sends known sounds through one effect at a time and checks what comes out by numbers: the level
 * at a frequency, echo times, delay, swing, overtones, pitch, and behaviour at extreme settings.
 * The tables hold settings beside the wanted result. The two sweeps at the end take their kinds
 * from the catalogue itself, so an added effect is tested there without a new row.
 */
import { describe, expect, test } from 'vitest';
import { gainToDb } from '../../../shared/decibels.ts';
import type { EffectValues } from '../model/builtin-insert.ts';
import { type EffectKind, effectCatalog, isEffectKind, parametersOf } from '../model/effect-catalog.ts';
import { insertOf } from '../testing/rack.ts';
import {
  between,
  click,
  hiss,
  levelAt,
  loudestFrame,
  peak,
  RATE,
  type Rendering,
  render,
  rms,
  type Sound,
  silence,
  tone,
} from '../testing/render.ts';

const kinds = Object.keys(effectCatalog).filter(isEffectKind);
const through = (kind: EffectKind, values: EffectValues, sound: Rendering['sound'], seconds = 1) =>
  render([insertOf(kind, values)], { sound, seconds });

describe('a steady tone of -12 dB', () => {
  // In the middle both sides are alike; at the side they are opposite, so that their sum is
  // nothing. This tells settings for mid apart from settings for side.
  const sources = {
    middle: (hertz: number) => tone(hertz),
    side: (hertz: number) => [tone(hertz), tone(hertz, -0.25)] as const,
    left: (hertz: number) => [tone(hertz), silence] as const,
  };
  // Levels below this are raised to it, so that near-silence of whatever depth compares as one
  // number.
  const GONE = -50;
  // Wanted levels are relative to the tone, so 0 means unchanged. Gain: -12 + 2 + 1 = -9.
  // Compressor: the tone is 18 dB above -30, ratio 2 leaves 9 of them, and -9 with 3 of makeup is
  // -6. Gate: -12 lies below -6, so the whole range of 12 is taken off. Width 0 puts half of a
  // left-only tone on both sides, which is -6.
  test.each<[EffectKind, EffectValues, keyof typeof sources, hertz: number, left: number, right: number]>([
    ['gain', { gain: -12, input: 2, output: 1 }, 'middle', 1000, -9, -9],
    ['gain', { balance: 1 }, 'left', 1000, GONE, 0],
    ['filter', { frequency: 1000 }, 'middle', 100, -40, -40],
    ['filter', { frequency: 1000, highpass: 0, slope: 2 }, 'middle', 4000, -49, -49],
    ['equalizer', { gain: 6 }, 'middle', 1000, 6, 6],
    ['equalizer', { gain: 6, channel: 2 }, 'middle', 1000, 0, 6],
    ['equalizer', { gain: 6, channel: 3 }, 'middle', 1000, 6, 6],
    ['equalizer', { gain: 6, channel: 3 }, 'side', 1000, 0, 0],
    ['equalizer', { b24_enabled: 1, b24_type: 2, b24_gain: -9, b24_channel: 4 }, 'side', 12_000, -9, -9],
    ['stereo-width', { width: 0 }, 'left', 1000, -6, -6],
    ['stereo-width', { width: 2 }, 'side', 1000, 6, 6],
    ['stereo-width', { monoBass: 120 }, 'middle', 120, 0, 0],
    ['stereo-width', { monoBass: 400 }, 'side', 40, -40, -40],
    // Half a period late, the wet sound would cancel the dry here.
    ['saturation', { style: 2, drive: 1, trim: 1 }, 'middle', 188, 0, 0],
    ['exciter', {}, 'middle', 200, 0, 0],
    // Two all-passes turn it by half a period.
    ['phaser', { stages: 2, depth: 0 }, 'middle', 512, GONE, GONE],
    ['flanger', { depth: 0, feedback: 0, mix: 0.5 }, 'middle', 125, GONE, GONE],
    ['studio-compressor', { threshold: -30, ratio: 2, rms: 0, attack: 0.0001, makeup: 3 }, 'middle', 1000, -6, -6],
    ['studio-compressor', { threshold: -30, ratio: 1 }, 'middle', 1000, 0, 0],
    ['studio-gate', { threshold: -6, range: 12, release: 0.05 }, 'middle', 1000, -12, -12],
    ['studio-gate', { threshold: -20 }, 'middle', 1000, 0, 0],
    ['de-esser', { threshold: -40, frequency: 1000 }, 'middle', 12_000, -5, -5],
    ['de-esser', { threshold: -60 }, 'middle', 200, 0, 0],
    ['transient', { sustain: -6 }, 'middle', 5000, -6, -6],
    ['multiband', { threshold: 0 }, 'middle', 1000, 0, 0],
    ['multiband', { threshold: 0, low: 800, lowGain: 6 }, 'middle', 40, 6, 6],
    ['limiter', { threshold: -18 }, 'middle', 1000, -6, -6],
  ])('through %s %o, in the %s at %i Hz', async (kind, values, source, hertz, ...wanted) => {
    const { left, right } = await through(kind, values, sources[source](hertz));
    // The first half second is left out, so that attacks and filters have settled.
    const heard = [left, right].map((side) => Math.max(GONE, gainToDb(levelAt(between(side, 0.5, 1), hertz) / 0.25)));
    expect(heard).toEqual(wanted.map((level) => expect.closeTo(level, 0)));
  });
});

/** Of a loop that is shorter than a block of samples. */
const sixRounds = [0.002, 0.004, 0.006, 0.008, 0.01, 0.012];

// Times are seconds after the click. Synced: at 120 beats a minute a beat lasts 0.5 s, and a
// division of 0.5 makes 0.25 s. Ping-pong starts on the left at 0.15 s and answers on the right at
// 0.3 s, so each side repeats every 0.3 s.
test.each<[EffectKind, EffectValues, left: number[], right: number[]]>([
  ['delay', { time: 0.2 }, [0.2, 0.4, 0.6], [0.2, 0.4, 0.6]],
  ['delay', { sync: 1, tempo: 120, division: 0.5 }, [0.25, 0.5], [0.25, 0.5]],
  ['ping-pong', { time: 0.15 }, [0.15, 0.45], [0.3, 0.6]],
  ['chorus', { depth: 0, delay: 0.03 }, [0.03], [0.03]],
  ['flanger', { depth: 0, delay: 0.002 }, sixRounds, sixRounds],
])('%s %o repeats a click at its times', async (kind, values, ...times) => {
  const open: EffectValues = kind === 'chorus' ? {} : { feedback: 0.7, highcut: 20_000 };
  const { left, right } = await through(kind, { ...values, ...open, mix: 1 }, click, 0.8);
  // Frames louder than 0.03 become whole milliseconds, of 48 frames each, and the set merges the
  // neighbours of one echo.
  const echoes = (samples: Float32Array) => [
    ...new Set([...samples.keys()].filter((at) => Math.abs(samples[at] ?? 0) > 0.03).map((at) => Math.round(at / 48))),
  ];
  // The click itself comes at 100 ms, so a time of 0.2 is looked for at 300.
  expect([left, right].map(echoes)).toEqual(times.map((side) => side.map((time) => Math.round(100 + 1000 * time))));
});

test('a room begins after its pre-delay, dies away in its time, and is as wide as it is set', async () => {
  const room = { mix: 1, predelay: 0.1, time: 1, size: 0.5 };
  const { left, right } = await through('reverb', room, click);
  // The click at 0.1 s plus the pre-delay of 0.1 s: nothing may sound before 0.2 s.
  expect(peak(between(left, 0, 0.199))).toBeLessThan(1e-6);
  expect(rms(between(left, 0.2, 0.3))).toBeGreaterThan(10 * rms(between(left, 0.55, 0.65)));
  expect(peak(between(left, 0.8, 1))).toBeLessThan(1e-6);
  expect(left).not.toEqual(right);
  const narrow = await through('reverb', { ...room, width: 0 }, click);
  expect(narrow.left).toEqual(narrow.right);
});

test.each<[EffectKind, EffectValues, left: number[], right: number[]]>([
  ['tremolo', { rate: 1, depth: 0.5 }, [1, 0.5], [1, 0.5]],
  ['tremolo', { rate: 1, depth: 1, stereo: 0.01 }, [1, 0], [0, 1]],
  ['auto-pan', { rate: 1, depth: 1 }, [0, 2], [2, 0]],
])('%s %o swings', async (kind, values, ...wanted) => {
  // A constant 1 goes in, so the output is the effect's moving gain itself. At a rate of 1 Hz, the
  // samples at 0.25 s and 0.75 s catch both extremes.
  const { left, right } = await through(kind, values, () => 1);
  const turns = (samples: Float32Array) => [samples[RATE / 4], samples[(3 * RATE) / 4]];
  expect([left, right].map(turns)).toEqual(wanted.map((side) => side.map((level) => expect.closeTo(level, 2))));
});

// The last number is the harmonic: 500 Hz with 3 is measured at 1500 Hz, where a pure tone has
// nothing. A bias bends the two halves of the wave unequally, which brings even harmonics such as
// the second.
test.each<[EffectKind, EffectValues, hertz: number, overtone: number]>([
  ['saturation', { drive: 8 }, 500, 3],
  ['saturation', { bias: 0.3 }, 500, 2],
  ['exciter', { drive: 10 }, 4000, 3],
  ['bitcrusher', { bits: 3 }, 500, 5],
])('%s %o adds overtones', async (kind, values, hertz, overtone) => {
  const { left } = await through(kind, values, tone(hertz));
  expect(gainToDb(levelAt(between(left, 0.5, 1), hertz * overtone))).toBeGreaterThan(-45);
});

// Unheld, 24 dB of makeup would lift this noise far above -6. The peak is taken over the whole
// rendering, so the very first attack counts too.
test('the limiter holds its ceiling against sudden peaks', async () => {
  const { left } = await through('limiter', { threshold: 0, ceiling: -6, makeup: 24 }, hiss(0.9));
  expect(gainToDb(peak(left))).toBeCloseTo(-6, 3);
});

// 228 Hz is 62 cents above 220 and 38 below 233.08, so the nearer semitone wins at first. With
// scale 1 on key 0 the wanted note is 220 instead. In mode 1 the aim is note 60, about 261.6 Hz,
// but a range of 1 allows one semitone: 228 × 1.0595 = 241.56. A tolerance of 50 covers the 38
// cents, so nothing moves.
test.each<[EffectValues, number]>([
  [{}, 233.08],
  [{ key: 0, scale: 1 }, 220],
  [{ mode: 1, note: 60, range: 1 }, 241.56],
  [{ tolerance: 50 }, 228],
])('Vocal Tune %o brings 228 Hz to %f', async (values, hertz) => {
  const { left, rack } = await through('vocal-tune', { strength: 1, speed: 10, ...values }, tone(228), 1.5);
  expect(levelAt(between(left, 0.5, 1.5), hertz)).toBeGreaterThan(0.23);
  // Telemetry tells the pitch that came in, not the corrected one.
  await expect.poll(() => rack.graphOf('voice')?.stageOf('vocal-tune')?.telemetry?.hz).toBeCloseTo(228, 0);
});

test.each<[EffectKind, number]>([
  ['limiter', 288],
  ['denoise', 2047],
  ['vocal-tune', 4096],
  ['saturation', 128],
  ['studio-compressor', 0],
])('%s is %i samples late, wet as dry, with its script and without', async (kind, samples) => {
  // Half wet and half dry: if the two weren't equally late, a second click would show.
  const values: EffectValues = kind === 'limiter' ? {} : { mix: 0.5 };
  // The second round finds no script, and the delay must not depend on that.
  for (const scripts of [undefined, () => '/nowhere.js']) {
    const { left, rack } = await render([insertOf(kind, values)], { sound: click, scripts });
    expect(rack.latency('voice') * RATE).toBeCloseTo(samples, 6);
    expect(loudestFrame(left) - 0.1 * RATE).toBe(samples);
    expect(peak(left.subarray(0.1 * RATE + samples + 32))).toBeLessThan(0.02);
  }
});

const at = (kind: EffectKind, end: 'min' | 'max'): EffectValues =>
  Object.fromEntries(Object.entries(parametersOf(kind)).map(([key, parameter]) => [key, parameter[end]]));

test.each(kinds)('%s stays finite at the ends of its ranges, and dies away', async (kind) => {
  const loud = { input: 24, output: 24 };
  const ends = [at(kind, 'min'), at(kind, 'max')];
  // The longest echo outlasts the rendering; the shortest, fed back the most, is the one that might howl.
  if (kind === 'delay' || kind === 'ping-pong') ends[1] = { ...ends[1], sync: 0, time: 0.01, lowcut: 20, highcut: 500 };
  if (kind === 'reverb') ends[1] = { ...ends[1], size: 0.25 };
  for (const values of ends) {
    const noise = hiss(1);
    const { left, right } = await through(kind, { ...values, ...loud }, (time) => (time < 1 ? noise(time) : 0), 4);
    // A NaN inside a feedback loop would not leave it again, so every sample is checked.
    expect([left, right].every((side) => side.every(Number.isFinite))).toBe(true);
    expect(peak(between(left, 3.8, 4))).toBeLessThan(1e-3);
  }
});

describe('every parameter is heard', () => {
  /** Settings at which none of a kind's parameters is idle. */
  const busy: { readonly [Kind in EffectKind]?: EffectValues } = {
    reverb: { time: 0.3 },
    delay: { time: 0.1 },
    'ping-pong': { time: 0.1 },
    chorus: { voices: 2 },
    equalizer: { gain: 6 },
    limiter: { threshold: -6, makeup: 6 },
    'studio-gate': { threshold: -12, hold: 0.01, range: 30 },
    'de-esser': { threshold: -40, frequency: 3000 },
    transient: { attack: 6 },
    multiband: { threshold: -40 },
    'vocal-tune': { scale: 1, speed: 20, key: 1 },
  };
  /** Those that count only beside another. */
  const needs: Readonly<Record<string, EffectValues>> = {
    tempo: { sync: 1, division: 0.25 },
    division: { sync: 1, division: 0.25 },
    note: { mode: 1 },
    slope: { type: 3 },
  };
  const sing =
    (hissing: Sound, level: number): Sound =>
    (time) => {
      // Loud for 0.25 s, then at a fiftieth for 0.15 s, so that thresholds, attacks and releases
      // have something to act on.
      const envelope = time % 0.4 < 0.25 ? level : 0.02 * level;
      return envelope * (tone(340, 1)(time) + 0.3 * hissing(time));
    };

  test.each(kinds)('of %s', async (kind) => {
    const parameters = parametersOf(kind);
    const hear = async (values: EffectValues) => {
      // Unequal sides, 0.5 and 0.2, let stereo settings make a difference.
      const { left, right } = await through(kind, values, [sing(hiss(1), 0.5), sing(hiss(1), 0.2)], 0.5);
      return Float32Array.from([...left, ...right]);
    };
    const idle = [];
    // Keys of numbered bands, such as b2_enabled, are left out.
    for (const [key, { min, max }] of Object.entries(parameters).filter(([key]) => !/^b\d/.test(key))) {
      const beside = Object.entries(needs[key] ?? {}).filter(([other]) => other in parameters);
      const values = { ...busy[kind], ...Object.fromEntries(beside) };
      // The tested key comes last and so overrides the settings beside it: for division, sync
      // stays 1 while 0.25 gives way to min and max.
      const [low, high] = [await hear({ ...values, [key]: min }), await hear({ ...values, [key]: max })];
      // Written as a negation, the comparison counts NaN as idle too. Names are gathered, so that
      // a failure lists all the idle ones of a kind.
      if (!(peak(low.map((sample, frame) => sample - (high[frame] ?? 0))) > 1e-4)) idle.push(key);
    }
    expect(idle).toEqual([]);
  });
});
