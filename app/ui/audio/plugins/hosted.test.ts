import { expect, test } from 'vitest';
import type { InstrumentBlockMessage, Vst3BlockMessage } from '../../../shared/vst3-request.ts';
import { HostedEffect } from './hosted-effect.ts';
import { HostedInstrument } from './hosted-instrument.ts';

const QUANTUM = 128;

// Answered are blocks 0, 3, 6 and so on to 15, which leaves five gaps of two blocks between them.
// With a latency of 5000 the first gap, blocks 1 and 2, holds only the silence before the sound
// arrives, so four are heard.
test.each([
  [0, 5],
  [700, 5],
  [5000, 4],
])('with a latency of %i, sound is equally late whether a block came back or not', (latency, audibleGaps) => {
  // The plug-in turns the sign, and answers only every third block.
  const answer = ({ id, pcm }: Vst3BlockMessage) => {
    if (id % 3 === 0) effect.hear({ type: 'audio', id, pcm: pcm.map((sample) => -Math.max(0, sample - latency)) });
  };
  let late = 0;
  const effect: HostedEffect = new HostedEffect({ isFree: true, post: answer }, () => late++);
  effect.hear({ type: 'latency', value: latency });
  effect.hear({ type: 'enabled', value: true });
  const heard: number[] = [];
  for (let start = 0; start < 20_480; start += QUANTUM) {
    const output = [new Float32Array(QUANTUM), new Float32Array(QUANTUM)];
    effect.render([Float32Array.from({ length: QUANTUM }, (_, frame) => start + frame)], output);
    heard.push(...(output[1] ?? []));
  }
  expect(heard.map(Math.abs)).toEqual(heard.map((_, frame) => Math.max(0, frame - 4096 - latency)));
  expect([Math.sign(heard[13 * 1024] ?? 0), Math.sign(heard[14 * 1024] ?? 0)]).toEqual([-1, 1]);
  expect(late).toBe(audibleGaps);
  effect.hear({ type: 'stop' });
  expect(effect.render([], [])).toBe(false);
});

test('plug-ins that answer only after a while have nothing to be late with until then', () => {
  const waiting: Vst3BlockMessage[] = [];
  let late = 0;
  const line = {
    // A getter, so each look sees the present queue: after six blocks the line is full until the
    // test takes them out.
    get isFree() {
      return waiting.length < 6;
    },
    post: (block: Vst3BlockMessage) => void waiting.push(block),
  };
  const effect = new HostedEffect(line, () => late++);
  effect.hear({ type: 'enabled', value: true });
  const input = [new Float32Array(QUANTUM).fill(0.5)];
  for (let frame = 0; frame < 40_960; frame += QUANTUM) {
    effect.render(input, [new Float32Array(QUANTUM), new Float32Array(QUANTUM)]);
    // The first answers come while block 20 is being filled. Blocks 0 to 5 are too old by then and
    // are dropped, and gaps count only after block 20, so the unsent ones before it aren't
    // reported.
    if (frame > 20_480) for (const { id, pcm } of waiting.splice(0)) effect.hear({ type: 'audio', id, pcm });
  }
  expect(late).toBe(0);
});

function openInstrument() {
  const blocks: InstrumentBlockMessage[] = [];
  const line = { isFree: true, post: (block: InstrumentBlockMessage) => blocks.push(block) };
  const reports: string[] = [];
  const instrument = new HostedInstrument(48_000, line, ({ type }) => reports.push(type));
  let now = 1024;
  const renderBlock = () =>
    [0, 1].flatMap(() => {
      const left = new Float32Array(QUANTUM);
      instrument.render([left], now);
      now += QUANTUM;
      return [...left];
    });
  // 512 values are one block of 256 stereo frames. Four blocks asked for together need 2048.
  const answer = (id: number, samples = 512) =>
    instrument.hear({ type: 'audio', id, pcm: new Float32Array(samples).fill(0.5) });
  return { instrument, blocks, line, reports, renderBlock, answer };
}

const noteAt = (frame: number) => ({ frame, type: 1, channel: 0, number: 60, value: 1 }) as const;

test('an event goes out with the block of its frame, whose answer plays four blocks later', () => {
  const { instrument, blocks, renderBlock } = openInstrument();
  instrument.hear({ type: 'events', events: [1280, 724, 1124].map(noteAt) });
  renderBlock();
  instrument.hear({ type: 'audio', id: 0, pcm: new Float32Array(512).fill(0.5).fill(Number.NaN, 0, 2) });
  const heard = [1, 2, 3, 4, 5].map(() => renderBlock().slice(0, 2).join());
  expect(blocks.slice(0, 2).map(({ events }) => events.map(({ offset }) => offset))).toEqual([[0, 100], [0]]);
  expect(heard).toEqual(['0,0', '0,0', '0,0', '0,0.5', '0,0']);
  // One block after the transport was told: 256 / 48,000 seconds at 120 beats a minute is 0.010667
  // beats.
  expect(blocks[1]?.beat).toBeCloseTo(0.010667, 6);
});

test('a note that follows a panic waits for a block with room', () => {
  const { instrument, blocks, renderBlock } = openInstrument();
  instrument.hear({ type: 'panic' });
  // The 2048 note-offs, 16 channels of 128 keys, are due at frame 0 and sort before this note.
  // They fill the first block, so the note goes alone with the second.
  instrument.hear({ type: 'events', events: [noteAt(1024)] });
  renderBlock();
  renderBlock();
  expect(blocks.map(({ events }) => [events.length, events.at(-1)?.type])).toEqual([
    [2048, 0],
    [1, 1],
  ]);
});

test('what is played ahead bridges a wait, and a panic takes it back', () => {
  const { instrument, blocks, line, reports, renderBlock, answer } = openInstrument();
  instrument.hear({ type: 'ahead', blocks: 20 });
  instrument.hear({ type: 'events', events: [noteAt(1024 + 10 * 256 + 7)] });
  renderBlock();
  // Blocks 0 to 19 go in five requests of four. A sixth would reach block 23, beyond the 20 in
  // advance.
  expect(blocks.map(({ pcm }) => pcm.length)).toEqual(new Array(5).fill(2048));
  // The note falls in block 10. Request 2 starts at block 8, so the offset counts two whole blocks
  // and 7 frames.
  expect(blocks.flatMap(({ id, events }) => events.map(({ offset }) => [id, offset]))).toEqual([[2, 2 * 256 + 7]]);
  for (const { id } of blocks) answer(id, 2048);
  // Nothing more is answered for 20 blocks.
  line.isFree = false;
  // Three blocks pass before block 0 is due, then the twenty stored ones play. The next one due is
  // block 20, which was never asked for, and there the gap begins.
  expect(Array.from({ length: 23 }, () => renderBlock()[0])).toEqual([0, 0, 0, ...new Array(20).fill(0.5)]);
  expect(reports).toEqual([]);
  renderBlock();
  expect(reports).toEqual(['late']);

  line.isFree = true;
  renderBlock();
  for (const { id } of blocks.slice(5)) answer(id, 2048);
  // The answers just given start at block 25 and would be heard within the next six renders. The
  // panic throws them away, and since the gap watch starts afresh too, the silence isn't reported
  // again.
  instrument.hear({ type: 'panic' });
  instrument.hear({ type: 'ahead', blocks: 0 });
  const asked = blocks.length;
  expect(Array.from({ length: 6 }, () => renderBlock()[0])).toEqual([0, 0, 0, 0, 0, 0]);
  expect(blocks[asked]?.pcm).toHaveLength(512);
  expect(reports).toEqual(['late']);
});

test('a song that begins again at once has its first note in time, though all was played ahead', () => {
  const { instrument, blocks, renderBlock } = openInstrument();
  instrument.hear({ type: 'ahead', blocks: 20 });
  renderBlock();
  const asked = blocks.length;
  instrument.hear({ type: 'ahead', blocks: 0 });
  // Blocks up to 19 are already asked for. The transport moves the next request back to block 1,
  // so the note in block 3 still goes out with its own block; otherwise nothing would be asked for
  // until block 20.
  instrument.hear({ type: 'transport', tempo: 120, beat: 0, playing: true });
  instrument.hear({ type: 'events', events: [noteAt(1024 + 3 * 256 + 7)] });
  for (let block = 1; block <= 3; block++) renderBlock();
  expect(blocks.slice(asked).map(({ events }) => events.map(({ offset }) => offset))).toEqual([[], [], [7]]);
});

test.each([
  ['a little too slow gets more time, and plays without a gap', 5, ['late']],
  ['that never comes in time is given up', 40, ['behind']],
] as const)('an instrument %s', (_, blocksOnTheirWay, expected) => {
  const { instrument, blocks, reports, renderBlock, answer } = openInstrument();
  const askedBy: number[] = [];
  let heard: readonly (number | undefined)[] = [];
  for (let count = 0; count < 430; count++) {
    heard = [renderBlock()[0], ...heard.slice(0, 299)];
    askedBy.push(blocks.length);
    // Answers the requests made `blocksOnTheirWay` renders ago. Before there are any, both bounds
    // fall back to 0 and the loop is empty.
    for (let id = askedBy[count - blocksOnTheirWay - 1] ?? 0; id < (askedBy[count - blocksOnTheirWay] ?? 0); id++)
      answer(id);
  }
  // With 5 on their way, the first missing block adds two blocks of cushion, which is enough; the
  // one `late` comes when sound returns. With 40, the gap starts at render 41 and reaches 375
  // blocks, two seconds, at render 415. It is silent on both sides, so only `behind` is told.
  // `heard` keeps the last 300 renders, which leaves out the start.
  expect([reports, new Set(heard)]).toEqual([expected, new Set([blocksOnTheirWay === 5 ? 0.5 : 0])]);
  instrument.hear({ type: 'stop' });
  expect(instrument.render([], 0)).toBe(false);
});
