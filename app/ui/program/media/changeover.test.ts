import { expect, onTestFinished, test, vi } from 'vitest';
import { composed, ground, sample } from '../gallery/scenes.ts';
import { imageCache } from '../looks/images.ts';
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

test('new words come at once over the last ground, which stays until their film has a frame', () => {
  const ground = sample('background', { importedSource: '/sea.mp4', importedMediaType: 'video' });
  const { cue } = defaultProgramState;
  const next = {
    ...defaultProgramState,
    cue: { ...cue, id: 'next', content: 'It is well' },
    programBackground: ground,
  };
  const changeover = new Changeover('projector');
  const [backdrop] = changeover.at(defaultProgramState, Date.now()).picture;
  for (const _ of Array(3)) {
    const { picture, coming, isWaiting } = changeover.at(next, Date.now());
    expect(picture).toMatchObject([backdrop, { kind: 'text', lines: [{ text: 'It is well' }] }]);
    expect([coming.length, isWaiting]).toEqual([1, true]);
  }
});

test('the last speaker’s name doesn’t stand beneath new words while their film opens', () => {
  const film = sample('video', { importedSource: '/sea.mp4', importedMediaType: 'video' });
  const changeover = new Changeover('projector');
  changeover.at(composed([sample('lower-third', { content: 'Miriam Okoye' })]), Date.now());
  const next = composed([film, sample('animated-title', { content: 'Go in peace' })]);
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  changeover.at(next, Date.now());
  vi.advanceTimersByTime(1500);
  const shown = JSON.stringify(changeover.at(next, Date.now()).picture);
  expect([shown.includes('Go in peace'), shown.includes('Miriam Okoye')]).toEqual([true, false]);
  // Its poster, in place of the black on which the name stood.
  expect(shown).toContain('/sea.mp4');
});

test('a ground that goes on under a new camera plays once', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const film = ground({ importedSource: '/sea.mp4', importedMediaType: 'video' });
  const changeover = new Changeover('projector');
  for (const program of [composed([film]), composed([film, sample('video-feed', { deviceId: 'pulpit' })])]) {
    changeover.at(program, Date.now());
    vi.advanceTimersByTime(1000);
    const layers = changeover.at(program, Date.now()).picture.filter((part) => part.kind === 'layer');
    expect(layers.map(({ id }) => id)).toEqual(program.cue.composition?.layers.map(({ id }) => id));
  }
});

test('a drawing that is refused keeps no TAKE waiting, and its card at the desk says so', () => {
  const source = '/logo.svg';
  vi.spyOn(imageCache, 'find').mockReturnValue(undefined);
  imageCache.refused.set([source]);
  onTestFinished(() => {
    vi.restoreAllMocks();
    imageCache.refused.set([]);
  });
  const logo = sample('image', { importedSource: source, importedMediaType: 'image' });
  const next = composed([logo, sample('animated-title', { content: 'Go in peace' })]);
  const shownBy = (changeover: Changeover) => {
    changeover.at(defaultProgramState, Date.now());
    return JSON.stringify(changeover.at(next, Date.now()).picture);
  };
  const [hall, desk] = [shownBy(new Changeover('projector')), shownBy(new Changeover('program', true))];
  expect([hall, desk].map((shown) => shown.includes('Go in peace'))).toEqual([true, true]);
  expect([hall, desk].map((shown) => shown.includes('Save it as PNG'))).toEqual([false, true]);
});
