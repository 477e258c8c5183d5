import { expect, onTestFinished, test, vi } from 'vitest';
import { endUnusedCaptures } from '../../program/engine/end-unused-captures.ts';
import { addLiveLayerOfKind, removeLiveLayer, setLiveMode } from '../../program/operations/live-layers.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { openTestShell } from '../../testing/shell.ts';
import { CaptureStreamRegistry } from './screen-captures.ts';

/** A screen of one colour, which goes on giving frames. */
function screen(color: string): MediaStream {
  const context = document.createElement('canvas').getContext('2d');
  if (!context) throw new Error('No canvas');
  const painting = setInterval(() => {
    context.fillStyle = color;
    context.fillRect(0, 0, 300, 150);
  }, 30);
  onTestFinished(() => clearInterval(painting));
  return context.canvas.captureStream();
}

/** Which of red, green and blue the video shows most of. */
function strongest(video: HTMLVideoElement): string | undefined {
  const context = new OffscreenCanvas(1, 1).getContext('2d');
  if (!context || video.readyState < video.HAVE_CURRENT_DATA) return undefined;
  context.drawImage(video, 0, 0, 1, 1);
  const [red = 0, green = 0, blue = 0] = context.getImageData(0, 0, 1, 1).data;
  return ['red', 'green', 'blue'][[red, green, blue].findIndex((part) => part > 100)];
}

/** A view of "slides". */
function viewIn(registry: CaptureStreamRegistry): HTMLVideoElement {
  const video = Object.assign(document.createElement('video'), { muted: true });
  onTestFinished(
    registry.follow('slides', (stream) => {
      video.srcObject = stream ?? null;
      video.play().catch(() => {});
    }),
  );
  return video;
}

test('another window gets the picture, then that of the next source, and none after the end', async () => {
  const screens = [screen('red'), screen('blue')];
  const booth = new CaptureStreamRegistry(async () => screens.shift() ?? screen('green'));
  const [own, video] = [viewIn(booth), viewIn(new CaptureStreamRegistry())];
  await booth.startScreenCapture('slides');
  await expect.poll(() => strongest(video)).toBe('red');
  await booth.startScreenCapture('slides');
  await expect.poll(() => strongest(video)).toBe('blue');

  // Somebody closes the shared window: its last picture stays for a moment, and the operator hears of it until they act.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const [track] = booth.captures.get().get('slides')?.stream?.getTracks() ?? [];
  track?.stop();
  track?.dispatchEvent(new Event('ended'));
  const lost = () => booth.captures.get().get('slides')?.lost;
  await expect.poll(lost).toEqual(expect.any(String));
  await expect.poll(() => [own, video].map(strongest)).toEqual(['blue', 'blue']);
  // Also in a window that opens only now.
  const late = viewIn(new CaptureStreamRegistry());
  await expect.poll(() => strongest(late)).toBe('blue');
  vi.advanceTimersByTime(3000);
  await expect.poll(() => [own, video, late].map(({ srcObject }) => srcObject)).toEqual([null, null, null]);
  expect(lost()).toEqual(expect.any(String));
  booth.stopScreenCapture('slides');
  expect(lost()).toBeUndefined();
});

test('the browser’s own “Stop sharing” takes a whole screen away at once, and a picker that stands open goes on', async () => {
  const [desk, slides] = [screen('red'), screen('blue')];
  const [track] = desk.getVideoTracks();
  if (track) track.getSettings = () => ({ displaySurface: 'monitor' });
  let choose = (_: MediaStream) => {};
  const choice = new Promise<MediaStream>((resolve) => {
    choose = resolve;
  });
  const asked = [Promise.resolve(desk), choice];
  const booth = new CaptureStreamRegistry(async () => asked.shift() ?? slides);
  const own = viewIn(booth);
  await booth.startScreenCapture('slides');
  const starting = booth.startScreenCapture('slides');
  track?.stop();
  await expect.poll(() => own.srcObject).toBeNull();
  expect(booth.captures.get().get('slides')?.lost).toBeUndefined();
  choose(slides);
  expect(await starting).toBe(true);
});

test.for([
  ['window:18874376:0', 'A window'],
  ['Slides', 'Slides'],
  ['', 'Selected screen/window'],
])('a source that the browser calls “%s” is “%s”', async ([label, name]) => {
  const slides = screen('red');
  Object.defineProperty(slides.getVideoTracks()[0], 'label', { value: label });
  const booth = new CaptureStreamRegistry(async () => slides);
  await booth.startScreenCapture('slides');
  expect(booth.captures.get().get('slides')?.status).toBe(`Sharing: ${name}. Audio stays on the mixer.`);
});

test('a source that is chosen after the stop is not shared', async () => {
  const late = screen('red');
  const booth = new CaptureStreamRegistry(async () => late);
  const starting = booth.startScreenCapture('slides');
  booth.stopScreenCapture('slides');
  expect(await starting).toBe(false);
  expect(late.active).toBe(false);
  expect(booth.captures.get().get('slides')).toEqual({ status: 'Sharing stopped. Choose a source to reconnect.' });
});

test('a capture that is taken out of Preview stays on air until the next TAKE', async () => {
  const { shell } = openTestShell();
  const slides = screen('red');
  const booth = new CaptureStreamRegistry(async () => slides);
  onTestFinished(endUnusedCaptures(shell, booth));
  shell.run(setLiveMode, 'layer');
  shell.run(addLiveLayerOfKind, 'video-feed', true);
  const id = shell.state.compositor.selectedLayerId;
  await booth.startScreenCapture(id);
  shell.run(takeSelected);
  shell.run(removeLiveLayer, id);
  expect(slides.active).toBe(true);
  shell.run(takeSelected);
  expect(slides.active).toBe(false);
});
