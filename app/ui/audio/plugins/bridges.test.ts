/*
 * Runs both bridges without a real plug-in: the test takes the blocks they post and answers them
 * itself, or leaves them unanswered. The effect is checked for a constant delay, the instrument
 * for which block carries an event and when the answer is heard.
 */
import { expect, test } from 'vitest';
import { type InstrumentBlockMessage, InstrumentBridge } from './instrument-bridge.ts';
import { VstBridge } from './vst-bridge.ts';

const QUANTUM = 128;

test.each([0, 700, 5000])('with a latency of %i, sound is equally late whether a block came back or not', (latency) => {
  // The plug-in turns the sign, and answers only every third block.
  const bridge: VstBridge = new VstBridge(({ id, pcm }) => {
    // The input is a ramp that rises by 1 with each frame, so taking `latency` from a sample
    // equals delaying it by as many frames.
    if (id % 3 === 0) bridge.hear({ type: 'audio', id, pcm: pcm.map((sample) => -Math.max(0, sample - latency)) });
  });
  bridge.hear({ type: 'latency', value: latency });
  bridge.hear({ type: 'enabled', value: true });
  const heard: number[] = [];
  for (let start = 0; start < 20_480; start += QUANTUM) {
    const output = [new Float32Array(QUANTUM), new Float32Array(QUANTUM)];
    bridge.render([Float32Array.from({ length: QUANTUM }, (_, frame) => start + frame)], output);
    heard.push(...(output[1] ?? []));
  }
  expect(heard.map(Math.abs)).toEqual(heard.map((_, frame) => Math.max(0, frame - 4096 - latency)));
  // What is heard at 13 × 1024 went in 4096 frames earlier, at 9 × 1024. Block 9 was answered, so
  // its sign is turned; block 10 wasn't, and keeps its own.
  expect([Math.sign(heard[13 * 1024] ?? 0), Math.sign(heard[14 * 1024] ?? 0)]).toEqual([-1, 1]);
  bridge.hear({ type: 'stop' });
  expect(bridge.render([], [])).toBe(false);
});

function openInstrument() {
  const blocks: InstrumentBlockMessage[] = [];
  const bridge = new InstrumentBridge(48_000, (block) => blocks.push(block));
  // The clock doesn't start at 0, so block 0 covers frames 1024 to 1279, and mixing up block ids
  // with context frames would show.
  let now = 1024;
  const renderBlock = () =>
    [0, 1].flatMap(() => {
      const left = new Float32Array(QUANTUM);
      bridge.render([left], now);
      now += QUANTUM;
      return [...left];
    });
  return { bridge, blocks, renderBlock };
}

const noteAt = (frame: number) => ({ frame, type: 1, channel: 0, number: 60, value: 1 }) as const;

test('an event goes out with the block of its frame, whose answer plays four blocks later', () => {
  const { bridge, blocks, renderBlock } = openInstrument();
  bridge.hear({ type: 'events', events: [1280, 724, 1124].map(noteAt) });
  renderBlock();
  // The first two values are the left and right of one frame: NaN is heard as 0, and the next
  // frame as 0.5.
  bridge.hear({ type: 'audio', id: 0, pcm: new Float32Array(512).fill(0.5).fill(Number.NaN, 0, 2) });
  const heard = [1, 2, 3, 4, 5].map(() => renderBlock().slice(0, 2).join());
  expect(blocks.slice(0, 2).map(({ events }) => events.map(({ offset }) => offset))).toEqual([[0, 100], [0]]);
  expect(heard).toEqual(['0,0', '0,0', '0,0', '0,0.5', '0,0']);
  expect(blocks[1]?.beat).toBeCloseTo(0.010667, 6);
});

test('a note that follows a panic waits for a block with room', () => {
  const { bridge, blocks, renderBlock } = openInstrument();
  bridge.hear({ type: 'panic' });
  bridge.hear({ type: 'events', events: [noteAt(1024)] });
  renderBlock();
  renderBlock();
  expect(blocks.map(({ events }) => [events.length, events.at(-1)?.type])).toEqual([
    [2048, 0],
    [1, 1],
  ]);
});
