import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import type { FrameBridge } from '../../../shared/bridge.ts';
import { draw } from '../../testing/draw.ts';
import { animatedGifs } from '../../video/engine/animated-gifs.ts';
import { defaultColorGrade } from '../../video/model/color-grade.ts';
import { composed, ground, sample } from '../gallery/scenes.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { ProgramPainter } from '../paint/program-painter.ts';
import { Stage } from '../stage/stage.tsx';
import { livePictures } from './live-pictures.ts';

afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

// Red, then blue.
const gif = (base64: string) => `data:image/gif;base64,R0lGODlhAgACAPAAAP8AAAAAACH5BAAFAAAA${base64}`;
const looping = gif('If8LTkVUU0NBUEUyLjADAQAAACwAAAAAAgACAAACAoRRACH5BAAFAAAALAAAAAACAAIAgAAA/wAAAAIChFEAOw==');
const once = gif('LAAAAAACAAIAAAIChFEAIfkEAAUAAAAsAAAAAAIAAgCAAAD/AAAAAgKEUQA7');
const [RED, BLUE] = ['255,0,0', '0,0,255'];

const plain = { motion: 'none', effect: 'none', opacity: 100 };
const image = (importedSource: string) => ({ ...plain, importedSource, importedMediaType: 'image' as const });

function brushOf(width: number, height: number) {
  const brush = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d');
  if (!brush) throw new Error('This browser has no canvas');
  return brush;
}

/** The colour in the middle of a stream. */
function stream(...layers: readonly CompositeLayer[]): () => string {
  const [brush, painter] = [brushOf(160, 90), new ProgramPainter('stream')];
  onTestFinished(() => painter.close());
  return () => {
    painter.drawProgramOutput(brush, composed(layers), Date.now());
    return brush.getImageData(80, 45, 1, 1).data.slice(0, 3).join();
  };
}

/** The colour of the live picture that a stage shows. */
function stage(layer: CompositeLayer): () => string {
  const brush = brushOf(1, 1);
  draw(
    <div style={{ width: 320, height: 180 }}>
      <Stage program={composed([layer])} />
    </div>,
  );
  return () => {
    const picture = livePictures.find('program', layer.id);
    if (picture?.checkVisibility()) brush.drawImage(picture, 0, 0, 1, 1);
    return brush.getImageData(0, 0, 1, 1).data.slice(0, 3).join();
  };
}

const sight = (look: () => string) => expect.poll(look, { interval: 13 });

test.each([
  ['as a background on a stage', () => stage(ground(image(looping)))],
  ['in a masked layer of a stream', () => stream(sample('image', { ...image(looping), imageMask: 'circle' }))],
])('a GIF loops %s', async (_, open) => {
  const look = open();
  for (const color of [BLUE, RED, BLUE]) await sight(look).toBe(color);
});

test('a graded GIF moves too', async () => {
  const look = stream(ground({ ...image(looping), colorGrade: { ...defaultColorGrade(), exposure: -1 } }));
  for (const darker of [/^0,0,1\d\d$/, /^1\d\d,0,0$/]) await sight(look).toMatch(darker);
});

test('a GIF without a loop plays once, for all its views together', async () => {
  const [decoded, closed] = [vi.spyOn(ImageDecoder.prototype, 'decode'), vi.spyOn(ImageDecoder.prototype, 'close')];
  const look = stream(ground(image(once)));
  look();
  stage(ground(image(once)));
  await expect.poll(() => closed.mock.contexts.includes(decoded.mock.contexts[0])).toBe(true);
  expect(look()).toBe(BLUE);
  expect(decoded).toHaveBeenCalledTimes(2);
});

test('a GIF that is too large says so, and its first frame shows', async () => {
  vi.stubGlobal('fetch', async () => new Response(new Uint8Array(32 * 1024 * 1024 + 1)));
  const told = vi.fn();
  onTestFinished(animatedGifs.subscribe(once, told));
  await expect.poll(() => told.mock.lastCall?.[1]).toMatch(/^GIF exceeds 32 MB/);
  await sight(stream(ground(image(once)))).toBe(RED);
});

async function picture(color: string, type: string): Promise<Uint8Array> {
  const brush = Object.assign(brushOf(16, 9), { fillStyle: color });
  brush.fillRect(0, 0, 16, 9);
  return new Uint8Array(await (await fetch(brush.canvas.toDataURL(type, 1))).arrayBuffer());
}

test('a stream shows a network camera through a web link, and says when the camera is gone', async () => {
  const [white, veil] = await Promise.all([picture('white', 'image/jpeg'), picture('#0000ff33', 'image/png')]);
  let isPlugged = true;
  const cameraVideo = vi.fn(async ({ op }: { op: string }) => {
    if (!isPlugged && op !== 'release') throw new Error('Camera video stopped.');
    return { lease: 'lease', sequence: 1, frame: white };
  });
  const webLink: FrameBridge['webLink'] = async () => ({ status: '', version: 1, frame: veil });
  vi.stubGlobal('corvellanFrames', { cameraVideo, webLink });
  const look = stream(
    ground({ deviceId: `ptz:${'a'.repeat(24)}` }),
    sample('web-link', { ...plain, webUrl: 'https://graphics.example/' }),
  );
  await sight(look).toBe('204,204,255');
  isPlugged = false;
  await sight(look).not.toBe('204,204,255');
  expect(cameraVideo).toHaveBeenCalledWith({ op: 'release', lease: 'lease' });
  isPlugged = true;
  await sight(look).toBe('204,204,255');
});
