/*
 * Guards what must not happen while a stage runs: extra graphics contexts or workers, a background
 * that starts again when the words step, text measured again for an unchanged slide, and seeks in
 * a playing video. The tests spy on browser prototypes or replace the global Worker, then render
 * stages repeatedly and look at the recorded calls. Spies and stubs are undone when each test
 * finishes, since they would else reach into the next one.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { songPage } from '../../queue/model/song-lines.ts';
import { starterSong } from '../../queue/model/starter.ts';
import { draw } from '../../testing/draw.ts';
import { film } from '../../testing/film.ts';
import { ground, groups } from '../gallery/scenes.ts';
import { loadFaces } from '../looks/faces.ts';
import { framesOf } from '../media/frames.ts';
import { defaultProgramState, type ProgramState } from '../model/program-state.ts';
import { PicturePainter } from '../paint/picture-painter.ts';
import { pictureOf } from '../scene/picture.ts';
import { Stage } from './stage.tsx';

const patterns = groups.find(({ title }) => title === 'Moving backgrounds')?.scenes ?? [];
const pattern = patterns[0]?.program.cue.composition?.layers[0] ?? null;
const song = {
  ...starterSong,
  content: 'Praise God,\nfrom whom all blessings flow;\nPraise Him,\nall creatures here below',
};
/**
 * The offset picks the page of the song while the background stays the same object, so two offsets
 * differ only in their words.
 */
const overPattern = (offset: number): ProgramState => ({
  ...defaultProgramState,
  cue: songPage(song, offset, 2),
  programBackground: pattern,
});

const frames = (number: number): Promise<void> =>
  new Promise((resolve) => {
    // Counts down on the same clock as the stage: frames(5) resolves within the fifth call, after
    // it has stopped listening.
    let left = number;
    const stop = framesOf(window).listen(() => {
      left -= 1;
      if (left > 0) return;
      stop();
      resolve();
    });
  });

const screen = (program: ProgramState, surface = 'program') => (
  <div key={surface} style={{ width: 320, height: 180 }}>
    <Stage program={program} surface={surface} />
  </div>
);

/** Every worker that is started from now on, until the test ends. */
function countWorkers(): readonly Worker[] {
  // Returned at once and filled later, so callers read it after the work that they watch.
  const started: Worker[] = [];
  class CountedWorker extends Worker {
    constructor(...address: ConstructorParameters<typeof Worker>) {
      super(...address);
      started.push(this);
    }
  }
  vi.stubGlobal('Worker', CountedWorker);
  onTestFinished(() => {
    vi.unstubAllGlobals();
  });
  return started;
}

/**
 * A pattern's canvas starts 2 pixels wide and grows once there is a pattern. A missing canvas
 * counts as not painted.
 */
const isPainted = (canvas: HTMLCanvasElement | null): boolean => (canvas?.width ?? 0) > 2;

test('any number of moving backgrounds take one graphics context, and that in a worker', async () => {
  const contexts = vi.spyOn(HTMLCanvasElement.prototype, 'getContext');
  const workers = countWorkers();
  onTestFinished(() => void vi.restoreAllMocks());
  // The few patterns are repeated in turn, each on a surface of its own, so that no two stages
  // register under the same name.
  draw(
    Array.from({ length: 66 }, (_, index) => patterns[index % patterns.length]).map((one, index) =>
      screen(one?.program ?? defaultProgramState, `${index}`),
    ),
  );
  await expect.poll(() => isPainted(document.querySelector('canvas:not([class*=tile])'))).toBe(true);
  expect(workers).toHaveLength(1);
  // The page's own canvases may ask for a 2d context but for no other kind.
  expect(contexts.mock.calls.filter(([kind]) => kind !== '2d')).toEqual([]);
});

test('a step of the words leaves the background as it runs', async () => {
  const show = draw(screen(overPattern(0)));
  await expect.poll(() => isPainted(document.querySelector('canvas'))).toBe(true);
  const canvas = document.querySelector('canvas');
  // Counts only from here, when the pattern already runs, so any worker in the list was started by
  // the step.
  const workers = countWorkers();
  const before = document.querySelector('p + p')?.textContent;
  show(screen(overPattern(2)));
  // Proves that the words did change. Without it, a step that did nothing would pass the checks on
  // the canvas.
  expect(document.querySelector('p + p')?.textContent).not.toBe(before);
  expect(document.querySelector('canvas')).toBe(canvas);
  expect(isPainted(canvas)).toBe(true);
  expect(workers).toEqual([]);
});

test('an unchanged slide measures no text, however many frames show it', async () => {
  const program = overPattern(0);
  const canvas = Object.assign(document.createElement('canvas'), { width: 480, height: 270 });
  const context = canvas.getContext('2d');
  const painter = new PicturePainter(() => undefined);
  const paint = (): void => {
    // A clone each time, so that equal content has to be recognised: keeping results by the
    // identity of the program would measure again.
    if (context) painter.paint(context, pictureOf(structuredClone(program), { now: Date.now(), shownSince: 0 }));
  };
  // All of them: one that arrives later has the words measured again.
  await loadFaces();
  const show = draw(screen(program));
  await document.fonts.ready;
  const measured = vi.spyOn(OffscreenCanvasRenderingContext2D.prototype, 'measureText');
  onTestFinished(() => void vi.restoreAllMocks());
  const measuredInFrames = (): number => {
    // Forgets the earlier rounds, so the number returned is that of these 60 frames alone, drawn
    // both by the stage and by the painter.
    measured.mockClear();
    for (let frame = 0; frame < 60; frame += 1) {
      show(screen(structuredClone(program)));
      paint();
    }
    return measured.mock.calls.length;
  };
  // On a busy computer the pattern comes late, and the words are painted anew for it.
  await expect.poll(measuredInFrames).toBe(0);
});

test('a video under the words is never sought but at the end of its loop', async () => {
  // Trimmed to 0.6 seconds, so the loop comes round soon and often.
  const background = ground({ importedSource: await film(), importedMediaType: 'video', videoTrimEnd: 0.6 });
  const step = (offset: number) => screen(structuredClone({ ...overPattern(offset), programBackground: background }));
  const show = draw(step(0));
  const video = document.querySelector('video');
  if (!video) throw new Error('No video');
  const seeks: (readonly [from: number, to: number])[] = [];
  // Taken before the spy is in place. The spy passes each value on to this real setter, so the
  // video still seeks as usual.
  const { set } = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'currentTime') ?? {};
  vi.spyOn(HTMLMediaElement.prototype, 'currentTime', 'set').mockImplementation((to) => {
    seeks.push([video.currentTime, to]);
    set?.call(video, to);
  });
  onTestFinished(() => void vi.restoreAllMocks());
  // Goes between offsets 0 and 2, a step every five frames, until three seeks are recorded. Only
  // the loop's end should bring them, so the words step many times in between.
  for (let offset = 0; seeks.length < 3; offset = 2 - offset) {
    show(step(offset));
    await frames(5);
  }
  expect(document.querySelector('video')).toBe(video);
  // Lists the seeks that are not allowed. From 0.58 to 0 is the loop and drops out; from 0.2 to 0,
  // or from 0.58 to 0.1, would stay and fail. The limit of 0.55 leaves 0.05 seconds before the
  // trimmed end.
  expect(seeks.filter(([from, to]) => from < 0.55 || to !== 0)).toEqual([]);
});
