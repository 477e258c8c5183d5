import { expect, onTestFinished, test, vi } from 'vitest';
import { composed, sample } from '../gallery/scenes.ts';
import { defaultProgramState } from '../model/program-state.ts';
import type { Picture } from '../scene/picture.ts';
import { Changeover } from './changeover.ts';

const namesMissing = (picture: Picture) => JSON.stringify(picture).includes('"kind":"placeholder"');

test('the desk’s monitor keeps its picture while a camera opens, and names one that doesn’t come', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const camera = composed([sample('video-feed', { deviceId: 'pulpit' })]);
  const shownBy = (changeover: Changeover) => (program: typeof camera) => changeover.at(program, Date.now()).picture;

  const shown = shownBy(new Changeover('program', true));
  const song = shown(defaultProgramState);
  expect(shown(camera)).toEqual(song);
  vi.advanceTimersByTime(1000);
  expect(namesMissing(shown(camera))).toBe(true);

  // A workspace that opens shows what there is at once.
  expect(namesMissing(shownBy(new Changeover('program', true))(camera))).toBe(true);
});
