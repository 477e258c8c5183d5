import { expect, onTestFinished, test } from 'vitest';
import { PersonAnalysisPacer } from '../model/person-mask.ts';
import { onColorTrouble } from './color-trouble.ts';
import { PersonAnalysis } from './person-analysis.ts';

/** A window of its own with one picture. Its worker answers at once, and says that it took so long. */
function openWindow(milliseconds: number, onFrame = () => {}) {
  const script = `onmessage = ({ data }) => postMessage(data.type === 'init'
    ? { type: 'ready' }
    : { type: 'mask', mask: new Uint8Array(256 * 144), milliseconds: ${milliseconds} })`;
  const analysis = new PersonAnalysis(() => {
    const worker = new Worker(URL.createObjectURL(new Blob([script])));
    worker.addEventListener('message', ({ data }) => data.type === 'mask' && onFrame());
    return worker;
  });
  const picture = document.createElement('canvas');
  picture.getContext('2d')?.fillRect(0, 0, 9, 9);
  const handle = analysis.createPersonMaskHandle();
  onTestFinished(handle.release);
  return { analysis, mask: () => handle.get(picture) };
}

test('three windows take turns, and together keep to one budget', async () => {
  const turns: { readonly by: number; readonly at: number }[] = [];
  const windows = [0, 1, 2].map((by) => openWindow(10, () => turns.push({ by, at: Date.now() })));
  await expect.poll(() => windows.every(({ mask }) => mask())).toBe(true);
  turns.length = 0;
  await expect.poll(() => turns.length).toBeGreaterThanOrEqual(9);
  for (const by of [0, 1, 2])
    expect(turns.slice(0, 9).filter((turn) => turn.by === by).length).toBeGreaterThanOrEqual(2);
  expect((turns[8]?.at ?? 0) - (turns[0]?.at ?? 0)).toBeGreaterThan(4 * 167);
});

test('a slow window gives up, until the console asks it to try again', async () => {
  const told: string[] = [];
  onTestFinished(onColorTrouble(({ sentence }) => told.push(sentence)));
  const output = openWindow(200);
  output.mask();
  await expect.poll(() => output.analysis.status.get().error).toBe('AI bypassed to protect live performance');
  expect(output.mask()).toBeUndefined();
  openWindow(10).analysis.resetPersonAnalysis();
  await expect.poll(output.mask).toBeDefined();
  await expect.poll(() => told.join('|')).toContain('AI bypassed to protect live performance|');
});

test('a fast mask makes up for a slow one, but not after the third', () => {
  const pacer = new PersonAnalysisPacer();
  expect([200, 200, 100, 200, 200, 10].map((took) => pacer.update(took))).toEqual([
    true,
    true,
    true,
    true,
    false,
    false,
  ]);
});
