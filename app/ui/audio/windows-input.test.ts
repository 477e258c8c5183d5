/*
 * Checks the playback of captured blocks by feeding known samples and reading one channel of what
 * is rendered. That channel carries a frame count or a wave, so its values tell the speed, the
 * level and the place in the ring. The cases cover resampling, catching up, the wrap of the ring
 * and the wait before sound.
 */
import { expect, test } from 'vitest';
import { WindowsInput } from './windows-input.ts';

/**
 * More than the 16 of one bank, so the channel under test lies in the second.
 */
const CHANNELS = 20;

/** Channel 18 counts the frames, or plays a wave; the others are silent. */
function open(contextRate: number, wave = (frame: number) => frame) {
  const input = new WindowsInput({ channels: CHANNELS, sampleRate: 48_000 }, contextRate);
  let counted = 0;
  const feed = (frames: number, reset = false) => {
    const pcm = Float32Array.from({ length: frames * CHANNELS }, (_, at) =>
      at % CHANNELS === 17 ? wave(++counted) : 0,
    );
    return input.hear({ pcm, reset, sequence: 7 });
  };
  const render = () => {
    const banks = [16, 4].map((width) => Array.from({ length: width }, () => new Float32Array(128)));
    input.render(banks);
    // Index 17 is 16 + 1: the second bank's second channel.
    return banks[1]?.[1] ?? new Float32Array();
  };
  return { input, feed, render };
}

// At 48 kHz the target is 2640 frames. With 4000, 1360 too many would ask for 0.0028, which is
// held at 0.001. With 9000 the surplus is 0.1325 s, still under the 0.15 s where hurrying begins;
// 20,000 adds the full 0.004.
test.each([
  [48_000, 2640, 1],
  [48_000, 4000, 1.001],
  [48_000, 9000, 1.001],
  [48_000, 20_000, 1.005],
  [44_100, 2640, 48_000 / 44_100],
])('into %i Hz, with %i frames in store, it steps by %f', (contextRate, frames, step) => {
  const { feed, render } = open(contextRate);
  feed(frames);
  const played = render();
  expect(((played[127] ?? 0) - (played[0] ?? 0)) / 127).toBeCloseTo(step, 3);
});

test.each([
  [44_100, 2640],
  [48_000, 4000],
  [96_000, 2640],
])('into %i Hz, with %i frames in store, a cymbal keeps its treble', (contextRate, frames) => {
  const turn = (frame: number) => (2 * Math.PI * 15_000 * frame) / 48_000;
  // A quarter of a turn apart, they tell the level of each sample.
  const sides = [Math.sin, Math.cos].map((side) => open(contextRate, (frame) => side(turn(frame))));
  for (const { feed } of sides) feed(frames);
  for (let quantum = 0; quantum < 12; quantum++) {
    const [sine = [], cosine = []] = sides.map(({ render }) => [...render()]);
    // Sine and cosine squared add up to one, so an unharmed wave gives 0 dB at every sample,
    // wherever in its turn it is.
    const levels = sine.map((sample, at) => 20 * Math.log10(Math.hypot(sample, cosine[at] ?? 0)));
    expect(Math.max(...levels.map(Math.abs))).toBeLessThan(0.04);
  }
});

test('plays round its ring without a jump', () => {
  const { feed, render } = open(48_000);
  feed(2640 - 128);
  for (let quantum = 0; quantum < 400; quantum++) {
    feed(128);
    // At phase 0 the eighth tap alone counts, 7 frames ahead of the cursor. The first quantum ends
    // on frame 127 + 7, whose count is 135, or 128 + 7. The 400 quanta pass the 24,000 frames of
    // the ring twice.
    expect(render()[127]).toBe((quantum + 1) * 128 + 7);
  }
});

test('waits for 55 ms at the start, after it has run dry, and after a reset', () => {
  const { input, feed, render } = open(48_000);
  const sounds = () => render().some(Boolean);
  expect(feed(2639)).toEqual({ ack: true, sequence: 7 });
  // One sample over a whole frame: the block is refused and adds nothing to the store.
  expect(input.hear({ pcm: new Float32Array(CHANNELS + 1), reset: false })).toBeUndefined();
  expect(sounds()).toBe(false);
  feed(1);
  expect(sounds()).toBe(true);
  while (sounds());
  // With the fewer than 16 frames left over, this is still short of 2640.
  feed(2000);
  expect(sounds()).toBe(false);
  // Without the reset, the two blocks would make 4000 frames and sound at once.
  feed(2000, true);
  expect(sounds()).toBe(false);
});
