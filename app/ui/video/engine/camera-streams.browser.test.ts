import { expect, onTestFinished, test, vi } from 'vitest';
import { CameraStreams } from './camera-streams.ts';
import { onColorTrouble } from './color-trouble.ts';

const made = async () => document.createElement('canvas').captureStream();

test('a camera that is pulled leaves no frozen picture, is named, and comes back by itself', async () => {
  const opening = vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(made);
  onTestFinished(() => opening.mockRestore());
  const troubles: string[] = [];
  onTestFinished(onColorTrouble(({ sentence }) => troubles.push(sentence)));
  const shown: (MediaStream | undefined)[] = [];
  const end = new CameraStreams().follow('pulpit', (stream) => shown.push(stream));
  await expect.poll(() => shown[0]?.active).toBe(true);

  opening.mockRejectedValue(new DOMException('', 'NotFoundError'));
  const [track] = shown[0]?.getVideoTracks() ?? [];
  track?.stop();
  track?.dispatchEvent(new Event('ended'));
  expect(shown.at(-1)).toBeUndefined();
  await expect.poll(() => troubles.at(-1)).toContain('is gone');
  await expect.poll(() => opening.mock.calls.length).toBeGreaterThan(2);
  opening.mockImplementation(made);
  await expect.poll(() => shown.at(-1)?.active).toBe(true);
  await expect.poll(() => troubles.at(-1)).toBe('');
  end();
  await expect.poll(() => shown.at(-1)?.active).toBe(false);
});

test('views share a camera, and one that was unplugged is opened anew for the next', async () => {
  const opening = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
  opening.mockImplementation(made);
  onTestFinished(() => opening.mockRestore());
  const cameras = new CameraStreams();
  const [one, other] = [cameras.acquire('pulpit'), cameras.acquire('pulpit')];
  const unplugged = await one.stream;
  expect(await other.stream).toBe(unplugged);
  for (const track of unplugged.getTracks()) track.stop();

  const next = cameras.acquire('pulpit');
  one.release();
  other.release();
  const plugged = await next.stream;
  const last = cameras.acquire('pulpit');
  next.release();
  expect(await last.stream).toBe(plugged);
  expect(plugged.active).toBe(true);
  last.release();
  await expect.poll(() => plugged.active).toBe(false);
});
