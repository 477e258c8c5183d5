/*
 * Paints outputs into a small canvas and reads single pixels back, to check what a stream shows
 * while videos, cameras and images come and go. `stream` gives each test its own painter and
 * returns a function that paints one frame and tells a colour in it. Nothing is painted between
 * those calls, so the tests poll: each look is also the frame that carries the picture on. The
 * media elements behind a frame are found in `livePictures`, under the same surface name that the
 * painter got.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { changingColors, film } from '../../testing/film.ts';
import { composed, ground, kinds, sample, sampleImage } from '../gallery/scenes.ts';
import { livePictures } from '../media/live-pictures.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { defaultLiveBackground } from '../model/live-background.ts';
import { defaultProgramState, type ProgramState } from '../model/program-state.ts';
import { defaultTimer } from '../model/timer.ts';
import { ProgramPainter } from './program-painter.ts';

/** A stream without any monitor. Tells the colour that an output has at a point, in shares of its sides. */
function stream() {
  const context = Object.assign(document.createElement('canvas'), { width: 160, height: 90 }).getContext('2d');
  if (!context) throw new Error('This browser has no canvas');
  const painter = new ProgramPainter('stream');
  onTestFinished(() => {
    // Lets go of videos and cameras, so that none plays on into the next test.
    painter.close();
    vi.restoreAllMocks();
  });
  return (output: ProgramState, x = 0.8, y = 0.2): string => {
    painter.drawProgramOutput(context, output, Date.now());
    // With the usual shares this is the pixel at 128, 18. The answer reads like '0,0,0,255', which
    // is opaque black.
    return context.getImageData(160 * x, 90 * y, 1, 1).data.join();
  };
}

const over = (background: Partial<CompositeLayer>): ProgramState => ({
  ...defaultProgramState,
  streamClean: true,
  programBackground: ground(background),
});

async function expectToMove(look: () => string): Promise<void> {
  const seen = new Set<string>();
  // Asks for five different colours. A still picture that appears late would only bring two.
  await expect.poll(() => seen.add(look()).size).toBeGreaterThan(4);
}

test('a moving background moves, also when a file has torn its parameters', async () => {
  const colorOf = stream();
  const params = { ...defaultLiveBackground.params, speed: 5, color1: null, scale: 'large' };
  // The detour through JSON gives a value without a type, as from a file, so that the null and the
  // word in place of a number get past the type check.
  const output = over({ proceduralParams: JSON.parse(JSON.stringify(params)) });
  await expectToMove(() => colorOf(output));
});

test('a video plays, and stops when it leaves the picture', async () => {
  const colorOf = stream();
  const output = over({ id: 'film', importedSource: await film(), importedMediaType: 'video' });
  await expectToMove(() => colorOf(output));
  // Taken before the blackout, since afterwards the element can't be found any more, and its pause
  // could not be checked.
  const video = livePictures.find('stream', 'film');
  expect(colorOf({ ...output, blackout: true })).toBe('0,0,0,255');
  expect(video).toMatchObject({ paused: true });
  expect(livePictures.find('stream', 'film')).toBeUndefined();
});

test('a film without Loop rests on its last frame', async () => {
  const colorOf = stream();
  const { cue, ...others } = composed([
    sample('video', { importedSource: await film(), importedMediaType: 'video', duration: 60 }),
  ]);
  // The same output with only `loop` changed, deep inside its cue.
  const output = {
    ...others,
    cue: { ...cue, ...(cue.composition && { composition: { ...cue.composition, loop: false } }) },
  };
  const isOver = () => {
    // Paints first: without a frame the painter neither opens the film nor keeps it.
    colorOf(output);
    const playing = livePictures.find('stream', cue.composition?.layers[0]?.id ?? '');
    return playing instanceof HTMLVideoElement && playing.ended;
  };
  await expect.poll(isOver).toBe(true);
  // Looks on for about a second. A film that started again would no longer be `ended`.
  for (let look = 0; look < 20; look += 1) {
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(isOver()).toBe(true);
  }
});

test('a camera runs on under a paused composition, and is let go afterwards', async () => {
  const colorOf = stream();
  const camera = changingColors();
  const opened = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockResolvedValue(camera);
  const output = composed([
    sample('video-feed', { deviceId: 'guest:anna' }),
    sample('video-feed', { deviceId: 'pulpit' }),
  ]);
  await expectToMove(() => colorOf(output));
  // Two feeds and many frames, but the browser was asked for a camera only once.
  expect(opened).toHaveBeenCalledOnce();
  // An output without the feeds makes the painter give the camera back. The stream is inactive
  // once its tracks have ended.
  colorOf(defaultProgramState);
  await expect.poll(() => camera.active).toBe(false);
});

test('from a pattern to a film and back, no frame shows what lies over one without it', async () => {
  const colorOf = stream();
  // White at 136 of 255, a little more than half: what lies beneath shines through.
  const veil = `<svg xmlns="http://www.w3.org/2000/svg" width="16" height="9"><path fill="#fff8" d="M0 0h16v9h-16z"/></svg>`;
  const under = (change: Partial<CompositeLayer>): ProgramState =>
    composed([
      ground(change),
      ground({ importedMediaType: 'image', importedSource: `data:image/svg+xml,${encodeURIComponent(veil)}` }),
    ]);
  // One red without movement, so the pattern doesn't change its colour by itself.
  const red = { color1: '#ff0000', color2: '#ff0000', color3: '#ff0000', speed: 0, glow: 0, noise: 0 };
  const pattern = under({ proceduralParams: { ...defaultLiveBackground.params, ...red } });
  const movie = under({ importedSource: await film(), importedMediaType: 'video' });
  /** Over nothing the veil is grey. */
  const isWhole = (color: string): boolean => {
    // Compares the strongest channel with the weakest. The veil over black gives about 136, 136,
    // 136, a spread of 0; over pure red about 255, 136, 136, a spread of 119.
    const levels = color.split(',').slice(0, 3).map(Number);
    return Math.max(...levels) - Math.min(...levels) > 30;
  };
  // The veil is an image and has to load, so the changes begin only when both layers are there.
  await expect.poll(() => isWhole(colorOf(pattern))).toBe(true);
  // A busy computer may need more for a film than the second for which the last picture stays.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now());
  for (const output of [movie, pattern, movie]) {
    // The first frame after the change counts too: it must already be whole.
    const before = colorOf(output);
    const seen = [before];
    await expect.poll(() => seen.push(colorOf(output)) > 9 && seen.at(-1), { interval: 16 }).not.toBe(before);
    // Compares the colours themselves, so that a failure names the grey ones.
    expect(seen.filter((color) => !isWhole(color))).toEqual([]);
  }
});

test('the last picture stays while a camera opens, and its ground after a second, and no card takes its place', async () => {
  const colorOf = stream();
  // A promise that never settles: the camera stays in the middle of opening for the whole test.
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockReturnValue(new Promise(() => {}));
  const before = colorOf(defaultProgramState);
  const output = composed([sample('video-feed', { deviceId: 'pulpit' })]);
  const began = performance.now();
  // Runs half a second beyond the second for which the last picture stays, so both the picture and
  // the ground after it are looked at.
  while (performance.now() - began < 1500) {
    expect(colorOf(output)).toBe(before);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  // The words of the next song need no camera, and wait for none.
  expect(colorOf(defaultProgramState)).toBe(before);
});

test('an image stands behind the words of a song', async () => {
  const colorOf = stream();
  const output = over({ importedSource: sampleImage, importedMediaType: 'image' });
  // Polled, since the image has to load first. The point is the pixel at 80, 63.
  await expect.poll(() => colorOf(output, 0.5, 0.7)).toBe('255,242,199,255');
});

test('a quiz grows with its box, though it says the same', () => {
  const colorOf = stream();
  const quiz = (widthPercent: number) => composed([{ ...kinds.quiz, timer: { ...defaultTimer(), widthPercent } }]);
  // Only the width differs. A box in the middle of the picture would end at 0.7 of its width with
  // 40 percent and at 0.95 with 90, and the point at 0.85 lies between. One painter draws both, so
  // a tile kept from the first must not serve the second.
  expect(colorOf(quiz(40), 0.85, 0.5)).not.toBe(colorOf(quiz(90), 0.85, 0.5));
});
