import { expect, onTestFinished, test, vi } from 'vitest';
import { CameraStreams } from './camera-streams.ts';

test('views share a camera, and one that was unplugged is opened anew for the next', async () => {
  const opening = vi.spyOn(navigator.mediaDevices, 'getUserMedia');
  opening.mockImplementation(async () => document.createElement('canvas').captureStream());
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
