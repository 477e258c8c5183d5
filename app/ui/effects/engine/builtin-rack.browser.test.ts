/*
 * Renders short sounds through a rack while timed steps change its chains, then measures the
 * samples for gaps, jumps, level and delay. A step is a time in seconds and an action on the rack;
 * where a step waits for a script or a processor, it polls, since these answer in their own time.
 * Spies on browser prototypes count what is built or stopped, and are restored before the next
 * test.
 */
import { expect, test, vi } from 'vitest';
import { gainToDb } from '../../../shared/decibels.ts';
import type { BuiltinInsert, EffectValues } from '../model/builtin-insert.ts';
import { insertOf, rackOf } from '../testing/rack.ts';
import {
  between,
  click,
  hiss,
  loudestFrame,
  peak,
  RATE,
  type Rendering,
  render,
  rms,
  tone,
} from '../testing/render.ts';
import type { BuiltinRack } from './builtin-rack.ts';

const turn = (rack: BuiltinRack, id: string, values: EffectValues) =>
  rack.change('voice', id, (insert) => ({ ...insert, values: { ...insert.values, ...values } }));

/** Sixty times a second, from the first half second on. */
const drag = (moves: number, move: (rack: BuiltinRack, count: number) => void): Rendering['steps'] =>
  Array.from({ length: moves + 40 }, (_, count) => [0.5 + count / 60, (rack) => count < moves && move(rack, count)]);

/** Of a tone of 220 Hz: its weakest period, and its sharpest bend, which a step would be. */
function flaws(samples: Float32Array) {
  // 240 samples hold a little more than one period (48,000 / 220 is about 218), so each slice of
  // an even tone reaches its full peak, and one that doesn't lies in a gap. A remainder under 240
  // is dropped.
  const periods = Array.from({ length: Math.floor(samples.length / 240) }, (_, n) =>
    samples.subarray(240 * n, 240 * n + 240),
  );
  // The second difference of three neighbouring samples. For a tone of 0.25 at 220 Hz it stays
  // near 0.25 × (2π × 220 / 48,000)², about 0.0002, whereas a sudden jump of 0.01 gives about
  // 0.01.
  const bends = samples.subarray(2).map((sample, at) => sample - 2 * (samples[at + 1] ?? 0) + (samples[at] ?? 0));
  return { weakest: Math.min(...periods.map(peak)), bend: peak(bends) };
}

test.each<[string, (count: number) => EffectValues]>([
  ['dragging a band', (count) => ({ frequency: 2000 - 60 * count, gain: count / 5 })],
  [
    'switching bands as fast',
    (count) => ({ b2_enabled: count % 2, channel: count % 5, frequency: 260, gain: count / 5 }),
  ],
])('%s before Vocal Tune and a room leaves no gap and no step, and the last value arrives', async (_, values) => {
  const rest = [insertOf('vocal-tune'), insertOf('reverb', { time: 0.3 })];
  // Rebuilding the room behind the equalizer during the drag would connect another convolver and
  // raise this count above one.
  const convolvers = vi.spyOn(ConvolverNode.prototype, 'connect');
  const steps = drag(30, (rack, count) => turn(rack, 'equalizer', values(count)));
  const dragged = await render([insertOf('equalizer'), ...rest], { sound: tone(220), seconds: 2.2, steps });
  expect(convolvers).toHaveBeenCalledOnce();
  convolvers.mockRestore();
  const { weakest, bend } = flaws(between(dragged.left, 0.45, 2.2));
  expect(weakest).toBeGreaterThan(0.12);
  expect(bend).toBeLessThan(0.001);
  // Set from the start to what move 29 leaves: 260 Hz and a gain of 5.8. Both renderings must end
  // at the same level.
  const set = await render([insertOf('equalizer', values(29)), ...rest], { sound: tone(220), seconds: 2.2 });
  expect(rms(between(dragged.left, 2, 2.2))).toBeCloseTo(rms(between(set.left, 2, 2.2)), 3);
});

test('a room whose decay is dragged is made anew once, when the hand rests', async () => {
  const convolvers = vi.spyOn(ConvolverNode.prototype, 'connect');
  const steps = drag(30, (rack, count) => turn(rack, 'reverb', { time: 0.2 + count / 100 }));
  const sound: Rendering = { sound: tone(220), seconds: 2.5 };
  const dragged = await render([insertOf('reverb', { mix: 1, time: 0.2 })], { ...sound, steps });
  // Once at the start and once for the last value, 0.2 + 29 / 100 = 0.49, instead of once for each
  // of the 30 moves.
  expect(convolvers).toHaveBeenCalledTimes(2);
  convolvers.mockRestore();
  const set = await render([insertOf('reverb', { mix: 1, time: 0.49 })], sound);
  expect(rms(between(dragged.left, 2.3, 2.5))).toBeCloseTo(rms(between(set.left, 2.3, 2.5)), 3);
});

test('adding, moving, bypassing and removing are as smooth, also of an effect that is silent at first', async () => {
  // A whole number of periods late, so that the old and the new sound don't cancel while they cross.
  const sound = tone((19 * RATE) / 4096);
  const [tune, gain] = [insertOf('vocal-tune', { strength: 0 }), insertOf('gain', { gain: -3 })];
  // A chain is set at every twelfth move, so 0.2 s apart: at 0.5, 0.7, 0.9, 1.1 and 1.3 s. The
  // last is empty, which is why the tone must end at its plain 0.25.
  const chains = [[tune], [gain, tune], [tune, gain], [{ ...tune, bypass: true }, gain], []];
  const steps = drag(60, (rack, count) => count % 12 === 0 && rack.configure('voice', chains[count / 12] ?? []));
  const { left } = await render([], { sound, seconds: 2.2, steps });
  const { weakest, bend } = flaws(between(left, 0.4, 2.2));
  // A gain of -3 dB takes 0.25 to about 0.177, so this floor leaves hardly any room for a dip
  // during a crossing.
  expect(weakest).toBeGreaterThan(0.17);
  expect(bend).toBeLessThan(0.001);
  expect(peak(between(left, 2, 2.2))).toBeCloseTo(0.25, 3);
});

test("a processor's level is turned without a step", async () => {
  const steps = drag(1, (rack) => turn(rack, 'studio-compressor', { makeup: 6 }));
  const { left } = await render([insertOf('studio-compressor', { ratio: 1 })], {
    sound: tone(223),
    seconds: 1.5,
    steps,
  });
  expect(flaws(left).bend).toBeLessThan(0.001);
  // Ratio 1 turns nothing down, so the makeup of 6 dB alone doubles 0.25 to 0.5.
  expect(peak(between(left, 1.4, 1.5))).toBeCloseTo(0.5, 2);
});

test('Music Denoise learns a hiss in two seconds, keeps it in its insert, and knows it at another rate', async () => {
  const denoise = insertOf('denoise', { adaptive: 0, reduction: 24, sensitivity: 3 });
  const heard = (rack: BuiltinRack) => rack.graphOf('voice')?.stageOf('denoise')?.telemetry;
  const learning = await render([denoise], {
    sound: hiss(0.01),
    seconds: 3.5,
    steps: [
      [0.2, (rack) => rack.command('voice', 'denoise', 'learn')],
      [
        2.1,
        (rack) =>
          expect
            .poll(() => heard(rack))
            .toMatchObject({ learned: false, learning: expect.toSatisfy((left) => left > 0 && left < 30) }),
      ],
      [2.5, (rack) => expect.poll(() => rack.chainOf('voice')[0]?.profile?.rate).toBe(RATE)],
    ],
  });
  // Learning began at 0.2 s and isn't done at 2.1 s, so this second is still unreduced and serves
  // as the reference for both renderings.
  const untouched = rms(between(learning.left, 1, 2));
  expect(untouched).toBeCloseTo(0.01 / Math.sqrt(3), 3);
  expect(gainToDb(rms(between(learning.left, 3, 3.5)) / untouched)).toBeLessThan(-6);

  // The learned chain carries its profile, taken at 48,000 Hz, into a new rack at 44,100 Hz that
  // gets no learn command. Clearing at 1 s must drop the profile from the insert again.
  const elsewhere = await render(learning.rack.chainOf('voice'), {
    sound: hiss(0.01),
    rate: 44_100,
    seconds: 2,
    steps: [
      [1, (rack) => rack.command('voice', 'denoise', 'clear')],
      [1.2, (rack) => expect.poll(() => rack.chainOf('voice')[0]).toEqual(denoise)],
    ],
  });
  expect(gainToDb(rms(between(elsewhere.left, 0.5, 1, 44_100)) / untouched)).toBeLessThan(-6);
  expect(gainToDb(rms(between(elsewhere.left, 1.5, 2, 44_100)) / untouched)).toBeCloseTo(0, 0);
});

test.each<[string, BuiltinInsert, string]>([
  ['dynamics', insertOf('studio-gate', { threshold: 0 }), 'Advanced dynamics unavailable'],
  ['restoration', insertOf('denoise'), 'Vocal Tune / Music Denoise could not start'],
])('without the %s script the strip sounds on, and says so', async (script, insert, sentence) => {
  const scripts = (path: string) => (path.includes(script) ? '/nowhere.js' : `/build/ui${path}`);
  const { left, rack } = await render([insert], { sound: tone(220), scripts });
  // In the first case the tone lies below the gate's threshold of 0 and would be turned down if
  // the gate ran; its full level shows the dry path.
  expect(peak(between(left, 0.8, 1))).toBeCloseTo(0.25, 3);
  expect(rack.message.get()).toContain(sentence);
  expect(() => rack.command('voice', insert.id, 'learn')).toThrow('Start the mixer and wait for Music Denoise to load');
});

test('a processor that throws leaves the strip audible at the same delay', async () => {
  const broken = `registerProcessor('corvellan-studio-dynamics', class extends AudioWorkletProcessor {
    process() { throw new Error('broken'); }
  });`;
  const sentence = 'Corvellan Limiter bypassed after a processor error; dry audio is preserved.';
  // One sample of 0.25 at 0.5 s. The step at 0.1 s waits for the message, so the click comes when
  // the bypass already stands.
  const { left } = await render([insertOf('limiter')], {
    sound: (time) => (time === 0.5 ? 0.25 : 0),
    scripts: () => URL.createObjectURL(new Blob([broken], { type: 'text/javascript' })),
    steps: [[0.1, (rack) => expect.poll(rack.message.get).toBe(sentence)]],
  });
  expect([loudestFrame(left) - RATE / 2, peak(left)]).toEqual([288, expect.closeTo(0.25, 3)]);
});

test('what is removed stops running', async () => {
  const told = vi.spyOn(MessagePort.prototype, 'postMessage');
  const stopped = vi.spyOn(OscillatorNode.prototype, 'stop');
  const steps = drag(1, (rack) => rack.configure('voice', []));
  await render([insertOf('vocal-tune'), insertOf('multiband'), insertOf('tremolo')], {
    sound: click,
    seconds: 1.5,
    steps,
  });
  // Emptying the chain must send two messages with stop and stop one oscillator; fewer would leave
  // something running.
  expect(told.mock.calls.filter(([message]) => message?.stop)).toHaveLength(2);
  expect(stopped).toHaveBeenCalledOnce();
  vi.restoreAllMocks();
});

test('a chain that is not sound changes nothing, and a strip that is not attached learns nothing', () => {
  const rack = rackOf({ voice: [insertOf('denoise')] });
  expect(() => rack.configure('voice', [insertOf('gain', { gain: 19 })])).toThrow('Invalid built-in effect parameter');
  // Validation comes before the keeper is set, so the 2047 samples of the old chain still count. A
  // strip that isn't attached is reckoned at 48,000 Hz.
  expect(rack.latency('voice')).toBe(2047 / 48_000);
  expect(() => rack.command('voice', 'denoise', 'learn')).toThrow('Start the mixer before learning noise');
});
