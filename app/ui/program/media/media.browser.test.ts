/*
 * Tests how live pictures, video players, shader backgrounds and the image cache behave with the
 * browser's own canvases, video elements, WebGL and workers. Failures are staged by spying on
 * browser prototypes or replacing the Worker class, and results that arrive later are polled for.
 * The large test image is built here byte by byte, so no big file is needed.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { notePainted } from '../../video/engine/live-frames.ts';
import { composed, ground, sampleImage } from '../gallery/scenes.ts';
import { ImageCache } from '../looks/images.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { defaultLiveBackground } from '../model/live-background.ts';
import type { VideoSource } from '../scene/scene-layer.ts';
import { Changeover } from './changeover.ts';
import { Frames } from './frames.ts';
import { LivePictures, livePictures } from './live-pictures.ts';
import { ShaderPictures } from './shader-pictures.ts';
import { ShaderRenderer } from './shader-renderer.ts';
import { VideoPlayer } from './video-player.ts';

// Runs after a failed test too, so no spy, stubbed global or fake clock reaches the next one.
afterEach(() => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const { params } = defaultLiveBackground;

test('closing a view of a layer uncovers the older one, and leaves other surfaces alone', () => {
  const pictures = new LivePictures();
  const [older, newer] = [document.createElement('canvas'), document.createElement('canvas')];
  const closeOlder = pictures.show('program', 'film', older);
  const closeNewer = pictures.show('program', 'film', newer);
  expect(pictures.find('program', 'film')).toBe(newer);
  expect(pictures.find('preview', 'film')).toBeUndefined();
  closeNewer();
  // Closing twice must not uncover more than closing once: the older picture stays.
  closeNewer();
  expect(pictures.find('program', 'film')).toBe(older);
  closeOlder();
  expect(pictures.find('program', 'film')).toBeUndefined();
});

test('a camera that was covered by a film comes back once it has a new frame', () => {
  const there = (...layers: readonly { readonly id: string }[]) => {
    for (const { id } of layers) {
      const canvas = document.createElement('canvas');
      notePainted(canvas);
      // These go into the list that the whole page shares, so they are taken away when the test
      // ends.
      onTestFinished(livePictures.show('hall', id, canvas));
    }
  };
  const camera = ground({ deviceId: 'pulpit' });
  const film = ground({ importedSource: '/sea.mp4', importedMediaType: 'video' });
  const changeover = new Changeover('hall');
  const idsWith = (layer: CompositeLayer) => {
    const { picture, coming } = changeover.at(composed([layer]), Date.now());
    return [picture, coming].map((parts) => parts.flatMap((part) => (part.kind === 'layer' ? part.id : [])));
  };
  there(camera);
  expect(idsWith(camera)).toEqual([[camera.id], []]);
  // The film has no picture yet, so the camera stays on show and the film is listed as coming.
  expect(idsWith(film)).toEqual([[camera.id], [film.id]]);
  there(film);
  expect(idsWith(film)).toEqual([[camera.id, film.id], []]);
  // The id under which the camera returns is left open. What counts is that one layer is coming
  // while the film stays.
  const [shown, coming = []] = idsWith(camera);
  expect([shown, coming.length]).toEqual([[film.id], 1]);
  there(...coming.map((id) => ({ id })));
  expect(idsWith(camera)).toEqual([[film.id, ...coming], []]);
});

/**
 * Positions a sixtieth of a second apart, from 2 to just under 12.
 */
const tenSeconds = Array.from({ length: 600 }, (_, frame) => 2 + frame / 60);

// The last list holds the positions that may be sought. During play, 0.7 ahead and 0.2 back pass
// without a seek, while 1 ahead and then 0.3 back are both sought. When paused, every new position
// is sought, but not the repeated 2.02.
test.each<[string, Partial<VideoSource>, readonly number[], readonly number[]]>([
  ['ten seconds of steady play', {}, tenSeconds, [2]],
  ['a clock that stumbles', {}, [2, 2.7, 2.5, 3], [2]],
  ['a jump ahead and one back', {}, [2, 3, 2.7], [2, 3, 2.7]],
  ['a playhead that is pulled', { playing: false }, [2, 2.02, 2.02, 2.04], [2, 2.02, 2.04]],
])('a video is sought no more than it has to be: %s', (_, change, positions, wanted) => {
  const sought = vi.spyOn(HTMLMediaElement.prototype, 'currentTime', 'set');
  const player = new VideoPlayer(document.createElement('video'));
  for (const position of positions) {
    player.update({
      type: 'video',
      address: 'data:,',
      playing: true,
      poster: null,
      repeats: true,
      from: 0,
      to: 60,
      position,
      ...change,
    });
  }
  player.close();
  expect(sought.mock.calls.flat()).toEqual(wanted);
});

test('each pattern has one program, whatever its parameters are', () => {
  const linked = vi.spyOn(WebGL2RenderingContext.prototype, 'linkProgram');
  const renderer = ShaderRenderer.open();
  const drawAll = (scale: number): void => {
    for (let style = -1; style < 14; style += 1) {
      renderer?.draw([{ style, params: { ...params, scale }, time: style, width: 8, height: 8 }]);
    }
  };
  drawAll(1);
  drawAll(2);
  // Styles -1 to 13 are drawn twice, at two scales, and the second round must link nothing new. If
  // no renderer opens, nothing is linked and the test fails here.
  expect(linked).toHaveBeenCalledTimes(13);
});

test('moving backgrounds come back after the worker that draws them has failed', async () => {
  let isBroken = true;
  class UnluckyWorker extends Worker {
    override postMessage(frames: unknown): void {
      // The event is handled before `isBroken` is cleared, so the first message fails without
      // reaching the real worker, and later ones pass through.
      if (isBroken) this.dispatchEvent(new MessageEvent('message', { data: { picture: null, took: 0 } }));
      else super.postMessage(frames);
      isBroken = false;
    }
  }
  // Has to be in place before the pictures are made, so that their worker is of this class.
  vi.stubGlobal('Worker', UnluckyWorker);
  const canvas = Object.assign(document.createElement('canvas'), { width: 2, height: 2 });
  const view = new ShaderPictures(new Frames(window)).open(canvas);
  onTestFinished(() => view.close());
  view.update({ type: 'shader', style: 0, params, since: 0, still: 1 }, 64, 36);
  // The view was updated just once, so the new attempt has to come from the pictures themselves.
  // The canvas began 2 wide; 64 shows that a frame arrived.
  await expect.poll(() => canvas.width).toBe(64);
});

/** A black picture of any size, in a few kilobytes. */
async function blackPicture(width: number, height: number): Promise<string> {
  // At one bit a pixel, a row is a filter byte and an eighth of the width in bytes, all zero for
  // black. For 16,000 by 9000 that makes 2001 bytes in each of 9000 rows, about 18 million before
  // packing.
  const rows = new Blob([new Uint8Array((Math.ceil(width / 8) + 1) * height)]).stream();
  const packed = new Uint8Array(await new Response(rows.pipeThrough(new CompressionStream('deflate'))).arrayBuffer());
  const chunk = (type: string, data: Uint8Array): Uint8Array<ArrayBuffer> => {
    // The 12 extra bytes are the length, the type and the checksum, four each. The checksum covers
    // type and data but not the length.
    const bytes = new Uint8Array(data.length + 12);
    const view = new DataView(bytes.buffer);
    view.setUint32(0, data.length);
    bytes.set(new TextEncoder().encode(type), 4);
    bytes.set(data, 8);
    view.setUint32(data.length + 8, checksum(bytes.subarray(4, data.length + 8)));
    return bytes;
  };
  // Bytes left at zero stand for greyscale and the standard packing and filtering, without
  // interlacing.
  const header = new DataView(new ArrayBuffer(13));
  header.setUint32(0, width);
  header.setUint32(4, height);
  header.setUint8(8, 1);
  const sign = new Uint8Array([137, 80, 78, 71, 13, 10, 26, 10]);
  const parts = [
    sign,
    chunk('IHDR', new Uint8Array(header.buffer)),
    chunk('IDAT', packed),
    chunk('IEND', new Uint8Array()),
  ];
  return URL.createObjectURL(new Blob(parts, { type: 'image/png' }));
}

/** CRC-32, as PNG wants it. */
function checksum(bytes: Uint8Array): number {
  let rest = -1;
  for (const byte of bytes) {
    rest ^= byte;
    for (let bit = 0; bit < 8; bit += 1) rest = (rest >>> 1) ^ (rest & 1 ? 0xedb88320 : 0);
  }
  // The bit operators yield signed numbers; the shift by zero makes the result unsigned.
  return ~rest >>> 0;
}

test('a huge image is decoded beside the page, and kept no larger than an output', async () => {
  const address = await blackPicture(16_000, 9000);
  const images = new ImageCache();
  // Both sides shrink by the same factor, 0.24, so 16,000 by 9000 becomes 3840 by 2160.
  await expect.poll(() => images.find(address)).toMatchObject({ width: 3840, height: 2160 });
});

test('a drawing that holds a picture never reaches the page', async () => {
  const [picture, images] = [document.createElement('canvas').toDataURL(), new ImageCache()];
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="16" height="9"><image href="${picture}"/></svg>`;
  const address = `data:image/svg+xml,${encodeURIComponent(svg)}`;
  images.find(address);
  // That something never comes can't be polled for. The sample is asked for after the drawing, and
  // its arrival marks the moment to look.
  await expect.poll(() => images.find(sampleImage)?.width).toBe(1200);
  expect(images.find(address)).toBeUndefined();
});

test('an image that fails is asked for again, after longer and longer pauses', async () => {
  // Each message is answered at once with no image. It is a plain function because `this` has to
  // be the worker that was called.
  const fail = vi.spyOn(Worker.prototype, 'postMessage').mockImplementation(function (this: Worker, { address }) {
    this.dispatchEvent(new MessageEvent('message', { data: { address, image: null } }));
  });
  // The fake clock starts before the cache is used, so that its pauses run on it.
  vi.useFakeTimers();
  const images = new ImageCache();
  expect(images.find(sampleImage)).toBeUndefined();
  // The first request goes out at 0, the second after 1000 ms, and the third is due 2000 ms later.
  // At 2999 ms there have been two.
  vi.advanceTimersByTime(1000 + 1999);
  expect(fail).toHaveBeenCalledTimes(2);
  fail.mockRestore();
  // The last millisecond sends the third request, now to the real worker. It has to pass before
  // the real clock returns, since timers still waiting on the fake one would be lost.
  vi.advanceTimersByTime(1);
  vi.useRealTimers();
  await expect.poll(() => images.find(sampleImage)?.width).toBe(1200);
});
