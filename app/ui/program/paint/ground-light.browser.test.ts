/*
 * Tests how GroundLight dims the ground behind words and how it recolours the words. The tests
 * with greys move a faked clock and read the light from the veil in the picture, without painting
 * it. The others paint the layers and read one pixel in the middle of the title. A GroundLight
 * remembers what it has seen, so the order of calls within a test counts.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { notePainted } from '../../video/engine/live-frames.ts';
import { composed, ground, sample } from '../gallery/scenes.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { defaultLiveBackground } from '../model/live-background.ts';
import { defaultProgramState, type ProgramState } from '../model/program-state.ts';
import { type Picture, pictureOf } from '../scene/picture.ts';
import { GroundLight } from './ground-light.ts';
import { PicturePainter } from './picture-painter.ts';

/** A moving background of one grey, which can be another one later. Tells how much of its light is left after a time. */
function overGrey(grey: number) {
  let now = 100_000;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => void vi.restoreAllMocks());
  const context = Object.assign(document.createElement('canvas'), { width: 64, height: 36 }).getContext('2d');
  if (!context) throw new Error('This browser has no canvas');
  const turn = (next: number): void => {
    context.fillStyle = `rgb(${next} ${next} ${next})`;
    context.fillRect(0, 0, 64, 36);
    notePainted(context.canvas);
  };
  turn(grey);
  const light = new GroundLight(() => context.canvas);
  const output = {
    ...defaultProgramState,
    programBackground: ground({ proceduralParams: defaultLiveBackground.params }),
  };
  const pictureAfter = (ms: number, change: Partial<ProgramState> = {}): Picture => {
    now += ms;
    return light.under(pictureOf({ ...output, ...change }, { now, shownSince: 0 }));
  };
  const after = (ms: number, change?: Partial<ProgramState>): number => {
    const picture = pictureAfter(ms, change);
    // The veil comes before the words, so it is found first. Without one, any layer besides the
    // background would be taken for it.
    const veil = picture.find((part) => part.kind === 'layer' && part.id !== output.programBackground.id);
    return 1 - (veil?.kind === 'layer' ? (veil.parts[0]?.opacity ?? 0) : 0);
  };
  return { turn, after, pictureAfter };
}

test('a bright ground steps back softly when words come, and is as bright as before when they go', () => {
  const { after } = overGrey(230);
  expect(after(0, { graphicsCleared: true })).toBe(1);
  expect(after(20)).toBeGreaterThan(0.98);
  // With the 20 ms before, 0.4 × 820 / 1600 = 0.205 of the light is gone, shown as 16 steps of
  // 0.0125.
  expect(after(800)).toBeCloseTo(0.8, 1);
  expect(after(2000)).toBeCloseTo(0.6);
  expect(after(800, { graphicsCleared: true })).toBeCloseTo(0.8, 1);
  expect(after(2000, { graphicsCleared: true })).toBe(1);
});

test('a blackout is black at once, and the ground comes back as it was', () => {
  const { after, pictureAfter } = overGrey(255);
  expect(after(0)).toBeCloseTo(0.6);
  // The empty picture counts as another ground, so the next one is looked at anew and gets its
  // light at once, without a glide.
  expect(pictureAfter(20, { blackout: true })).toEqual([]);
  expect(after(5000)).toBeCloseTo(0.6);
});

test.each([
  ['a dark one keeps its light', 90, 1],
  ['a light one loses what it must', 150, 0.8],
  ['no ground loses more than two fifths', 255, 0.6],
])('of grounds that come with their words, %s', (_, grey, light) => {
  expect(overGrey(grey).after(0)).toBeCloseTo(light, 1);
});

test('the light doesn’t go up and down with a film, and comes back when that stays dark', () => {
  const { turn, after } = overGrey(255);
  expect(after(0)).toBeCloseTo(0.6);
  // Each 2000 ms bring a look, and the least of the last five counts: the 255, seen first, still
  // holds at the fifth.
  for (const grey of [20, 250, 30, 20]) {
    turn(grey);
    expect(after(2000)).toBeCloseTo(0.6);
  }
  // The 250 was the third look and drops out at the eighth, in the third round here. After that
  // only dark greys count.
  for (let look = 0; look < 5; look += 1) after(2000);
  expect(after(2000)).toBe(1);
});

const solid = (color: string, change: Partial<CompositeLayer> = {}) =>
  ground({ backgroundStyle: 'solid', color, ...change });
const written = (color: string, change: Partial<CompositeLayer> = {}) =>
  sample('animated-title', { color, content: '▇▇▇▇▇▇', effect: 'none', motion: 'none', ...change });
/**
 * Words below the banner put it in front of the ground. Without them it would be part of the
 * ground itself, and the banner's own path wouldn't be tested.
 */
const heading = written('#ffffff', { y: -35 });

/** The red of the words in the middle. */
function paintedRed(light: GroundLight, layers: readonly CompositeLayer[]): number {
  const picture = pictureOf(composed(layers), { now: 0, shownSince: 0 });
  const brush = new OffscreenCanvas(480, 270).getContext('2d');
  if (!brush) throw new Error('This browser has no canvas');
  new PicturePainter(() => undefined).paint(brush, light.under(picture));
  return brush.getImageData(240, 135, 1, 1).data[0] ?? 0;
}

test.each([
  ['on the dark a black title is painted light', [solid('#05070b')], 100, 255],
  ['on a light ground it stays black', [solid('#f8fbff')], 0, 25],
  [
    'on a light banner too, with other words below that',
    [solid('#05070b'), heading, solid('#f8fbff', { scale: 40 })],
    0,
    25,
  ],
])('%s', (_, below, least, most) => {
  // A title that isn't painted fails too: the dark ground has a red of 5, and a light one keeps
  // about 150 at its least light.
  const red = paintedRed(new GroundLight(() => undefined), [...below, written('#05070b')]);
  expect(red).toBeGreaterThanOrEqual(least);
  expect(red).toBeLessThanOrEqual(most);
});

test('once the banner below it has gone, a black title is painted light', () => {
  const light = new GroundLight(() => undefined);
  const [below, title, banner] = [[solid('#05070b'), heading], written('#05070b'), solid('#f8fbff', { scale: 40 })];
  expect(paintedRed(light, [...below, banner, title])).toBeLessThan(25);
  expect(paintedRed(light, [...below, title])).toBeGreaterThan(100);
  // The title's key names the banner below it and is known from the first call, so the stored
  // luminance serves before another look is due.
  expect(paintedRed(light, [...below, banner, title])).toBeLessThan(25);
});

test('a black title is painted light soon after its ground was made dark', () => {
  let now = 100_000;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => void vi.restoreAllMocks());
  const light = new GroundLight(() => undefined);
  const [below, title] = [solid('#f8fbff'), written('#05070b')];
  expect(paintedRed(light, [below, title])).toBeLessThan(25);
  now += 2000;
  // A new colour alone doesn't count as another ground. The look due after 2000 ms finds it, and
  // reads the luminance again because what is painted below has changed.
  expect(paintedRed(light, [{ ...below, color: '#05070b' }, title])).toBeGreaterThan(100);
});
