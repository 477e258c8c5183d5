/*
 * Feeds hand-made quanta to a cutter, then checks the order of its reports and the samples in its
 * blocks.
 */
import { expect, test } from 'vitest';
import { BlockCutter, type CaptureReport } from './block-cutter.ts';

function cutterOf(...widths: number[]) {
  const reports: CaptureReport[] = [];
  const cutter = new BlockCutter(48_000, { widths }, (report) => reports.push(report));
  // Joins a track's blocks in the order of their reports, still interleaved: a stereo track gives
  // left, right, left, right.
  const samples = (track: number) =>
    reports.flatMap((one) => (one.type === 'block' ? [...new Float32Array(one.buffers[track] ?? [])] : []));
  return { cutter, reports, samples };
}

test('capture begins on the very frame, and a pause leaves no gap in blocks or numbers', () => {
  const { cutter, reports, samples } = cutterOf(1);
  let frame = 0;
  const run = (quanta: number) => {
    for (const end = frame + quanta * 128; frame < end; frame += 128) {
      // Each sample holds its own frame number, so a lost, doubled or misplaced frame shows in the
      // values.
      cutter.capture([[Float32Array.from({ length: 128 }, (_, at) => frame + at)]], 128, frame);
    }
  };
  // 300.4 rounds to frame 300, which lies 44 frames into the third quantum. Of the 4820 frames
  // from there to 5120, 4096 fill a block, and the pause sends the other 724.
  cutter.obey({ type: 'record-at', time: 300.4 / 48_000 });
  run(40);
  cutter.obey('pause');
  run(2);
  cutter.obey('record');
  run(1);
  cutter.obey('stop');
  expect(reports).toMatchObject([
    { type: 'started', time: 300 / 48_000 },
    { sequence: 0, frames: 4096 },
    { sequence: 1, frames: 724 },
    { type: 'paused' },
    { type: 'started', time: 5376 / 48_000 },
    { sequence: 2, frames: 128 },
    { type: 'stopped' },
  ]);
  expect(samples(0)).toEqual([...Array(5504).keys()].filter((at) => at >= 300 && (at < 5120 || at >= 5376)));
});

test('mono fills both sides, a mono track takes the left, and nothing or no number is silence', () => {
  const { cutter, samples } = cutterOf(2, 1, 2, 2);
  const [left, right] = [Float32Array.of(1, Number.NaN), Float32Array.of(3, 4)];
  cutter.obey('record');
  cutter.capture([[right], [left, right], [], [left, right]], 2, 0);
  cutter.obey('stop');
  expect([0, 1, 2, 3].map(samples)).toEqual([
    [3, 3, 4, 4],
    [1, 0],
    [0, 0, 0, 0],
    [1, 3, 0, 4],
  ]);
});
