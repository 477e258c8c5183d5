/*
 * Draws stages of 480 by 270 pixels in a browser and checks which layers the page shows itself and
 * which the crowd's canvas paints. Most checks read one pixel at 400, 135, to the right of the
 * crowd: alpha 0 there means that the page shows through the canvas, 255 that the canvas covers
 * it. Tests about a handover first redraw until `Easel.receive` has been called, because only then
 * can a picture come later than the page that it belongs to.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { draw } from '../../testing/draw.ts';
import { film } from '../../testing/film.ts';
import { composed, ground, kinds, sample } from '../gallery/scenes.ts';
import { loadFaces } from '../looks/faces.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { Easel } from '../paint/easel.ts';
import { CompositeCanvas } from './composite-canvas.tsx';
import { Stage } from './stage.tsx';

/** Small and off to the side, with sparks, and blending with what lies behind. */
const crowd = Array.from(
  { length: 20 },
  (_, index): CompositeLayer => ({ ...kinds.element, id: `symbol-${index}`, x: -30, scale: 30, layerBlend: 'screen' }),
);

type Layers = readonly CompositeLayer[];

/** Of the crowd's canvas, the last one, where none of the crowd stands: 0 to 255. */
const coverage = () =>
  [...document.querySelectorAll('canvas')].at(-1)?.getContext('2d')?.getImageData(400, 135, 1, 1).data[3];

/**
 * One start for both stages, so the film is already under way by the same clock in each.
 */
const began = Date.now();

const stages = {
  'an output': (layers: Layers) => (
    <Stage program={composed(layers, { playing: true, position: 0, startedAt: began })} />
  ),
  'the editing stage': (layers: Layers) => (
    <CompositeCanvas layers={layers} currentTime={0} playing startedAt={began} />
  ),
};

// The video is drawn alone first and the crowd joins it afterwards, so that a player made anew
// would be noticed.
test.each(Object.entries(stages))('on %s a crowd shares one canvas, and its video plays on', async (_, stage) => {
  const video = ground({ importedSource: await film(), importedMediaType: 'video', effect: 'none', duration: 3600 });
  const screen = (layers: Layers) => <div style={{ width: 480, height: 270 }}>{stage(layers)}</div>;
  const show = draw(screen([video]));
  const player = document.querySelector('video');
  show(screen([video, ...crowd]));
  // Compares the elements themselves: another video with the same source would fail.
  expect(document.querySelector('video')).toBe(player);
  expect(document.querySelectorAll('[role=img][aria-label=cross]')).toHaveLength(crowd.length);

  const [canvas, ...more] = document.querySelectorAll('canvas');
  expect(more).toEqual([]);
  const colors = new Set<string>();
  // Adds the color of this moment to the set and returns how many different ones there were. No
  // symbol stands at this pixel, so only the video can change it, and more than 3 means that at
  // least four different colors were seen.
  const seen = () => colors.add(String(canvas?.getContext('2d')?.getImageData(400, 135, 1, 1).data)).size;
  await expect.poll(seen).toBeGreaterThan(3);
});

// `place` is the video's index among the layers: 0 puts it beneath all twenty symbols, 1 above one
// of them, 9 above nine with eleven still over it.
test.each([
  ['at the back shows through', 0, 'visible', 0],
  ['over one layer shows through as well', 1, 'visible', 0],
  ['over many layers is painted among them', 9, 'hidden', 255],
])('a video %s', async (_, place, visibility, cover) => {
  const video = ground({ importedSource: await film(), importedMediaType: 'video', effect: 'none' });
  // The crowd's own `screen` blend would draw the video into the canvas wherever it stood; with
  // `normal` only its place decides.
  const layers = crowd.map((layer): CompositeLayer => ({ ...layer, layerBlend: 'normal' })).toSpliced(place, 0, video);
  draw(
    <div style={{ width: 480, height: 270 }}>
      <Stage program={composed(layers)} />
    </div>,
  );
  expect(document.querySelector('video')?.computedStyleMap().get('visibility')?.toString()).toBe(visibility);
  expect(coverage()).toBe(cover);
});

test('a video is not hidden before the canvas that takes it over has its picture', async () => {
  const video = ground({ importedSource: await film(), importedMediaType: 'video', effect: 'none' });
  const screen = (layerBlend: CompositeLayer['layerBlend'], x: number) => (
    <div style={{ width: 480, height: 270 }}>
      <Stage program={composed([video, ...crowd.map((layer) => ({ ...layer, x, layerBlend }))])} />
    </div>
  );
  const show = draw(screen('normal', -30));
  const received = vi.spyOn(Easel.prototype, 'receive');
  // Also runs when an expectation fails, so the spy doesn't reach into the next test.
  onTestFinished(() => received.mockRestore());
  for (let step = 0; received.mock.calls.length === 0; step += 1) {
    // Moves the crowd between -30 and -29, so that each frame has something new to paint.
    show(screen('normal', -30 + (step % 2)));
    await new Promise(requestAnimationFrame);
  }
  for (const [blend, cover] of [
    ['screen', 255],
    ['normal', 0],
  ] as const) {
    show(screen(blend, -30));
    // The first round reads the canvas before any frame has passed, so it must be right as soon as
    // the stage is drawn; the other four catch a late picture that would undo it.
    for (let frame = 0; frame < 5; frame += 1) {
      expect(coverage()).toBe(cover);
      await new Promise(requestAnimationFrame);
    }
  }
});

test('a layer that is moved through a crowd comes to stand where it is left, without a trace', async () => {
  // Without the faces the two pictures could differ in their letters rather than in what the
  // motion left behind.
  await loadFaces();
  // Another key mounts a new stage with a new canvas, so the moved picture owes nothing to the one
  // at rest.
  const screen = (x: number, key: string) => (
    <div key={key} style={{ width: 480, height: 270 }}>
      <Stage program={composed(crowd.toSpliced(5, 0, { ...kinds['animated-title'], x, rotate: x, scale: 50 }))} />
    </div>
  );
  const pixels = () => document.querySelector('canvas')?.getContext('2d')?.getImageData(0, 0, 480, 270).data ?? [];
  const show = draw(screen(30, 'at rest'));
  const wanted = pixels();
  // Counts channel values, four to a pixel, that are off by more than 2 of 255; smaller
  // differences pass as rounding.
  const differing = () => [...pixels()].filter((value, at) => Math.abs(value - (wanted[at] ?? 0)) > 2).length;
  show(screen(-30, 'moved'));
  // Proves that the comparison can tell the pictures apart, and that there are pixels to compare,
  // before it is expected to find no difference.
  expect(differing()).toBeGreaterThan(0);
  // Sixty steps, one for each frame, from -29 to the 30 of the picture at rest; the turn follows
  // `x` and ends there too.
  for (let x = -29; x <= 30; x += 1) {
    await new Promise(requestAnimationFrame);
    show(screen(x, 'moved'));
  }
  await expect.poll(differing).toBe(0);
});

const monitor = (layers: Layers) => (
  <div style={{ width: 480, height: 270 }}>
    <Stage program={composed(layers)} />
  </div>
);

const colorThere = () =>
  String([...document.querySelectorAll('canvas')].at(-1)?.getContext('2d')?.getImageData(400, 135, 1, 1).data);

test('a video that joins a crowd is not announced by the card of a missing one', async () => {
  const video = sample('video', { importedSource: await film(), importedMediaType: 'video' });
  const show = draw(monitor([ground(), ...crowd]));
  const first = colorThere();
  show(monitor([ground(), video, ...crowd]));
  // Read right after drawing, with no frame between, as a card would show in the first picture.
  expect(colorThere()).toBe(first);
});

/** From then on the page doesn't wait for a picture. */
async function untilWorkerPaints(show: ReturnType<typeof draw>, layers: Layers): Promise<void> {
  const received = vi.spyOn(Easel.prototype, 'receive');
  for (let step = 0; received.mock.calls.length === 0; step += 1) {
    // The extra symbol on top steps between -30 and -31 to ask for new paintings; the next drawing
    // without it removes it.
    show(monitor([...layers, { ...kinds.element, x: -30 - (step % 2), scale: 30, layerBlend: 'normal' }]));
    await new Promise(requestAnimationFrame);
  }
  received.mockRestore();
}

test('a layer that the page hands over to the canvas is never missing from both', async () => {
  const filmed = { importedSource: await film(), importedMediaType: 'video' } as const;
  const [back, inset] = [ground(filmed), sample('video', { ...filmed, scale: 20 })];
  const panel = ground();
  const front = crowd.map((layer): CompositeLayer => ({ ...layer, layerBlend: 'normal' }));
  const show = draw(monitor([back, panel, inset, ...front]));
  await untilWorkerPaints(show, [back, panel, inset, ...front]);
  // With the inset in place, the page still holds what is seen at this pixel, and the canvas is
  // empty there.
  expect(coverage()).toBe(0);
  show(monitor([back, panel, ...front]));
  // Taking the inset away lets the canvas take over. No frame is awaited: the page has already let
  // go, so the canvas must cover the pixel now.
  expect(coverage()).toBeGreaterThan(200);
});
