import { expect, test, vi } from 'vitest';
import { CameraStreams } from './camera-streams.ts';
import { withLastingIds } from './lasting-cameras.ts';

/** As Linux counts them at a start. */
function plugIn(...labels: readonly string[]) {
  const all = labels.map((label, at) => ({ kind: 'videoinput', deviceId: `video${at}`, label }) as const);
  const devices = all.map((one) => ({ ...one, groupId: '', toJSON: () => one }));
  vi.spyOn(navigator.mediaDevices, 'enumerateDevices').mockResolvedValue(devices);
  return withLastingIds(all);
}

test('the pulpit’s camera is shown, however the computer has counted, and no other in its place', async () => {
  const opened: unknown[] = [];
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockImplementation(async (wish) => {
    opened.push(wish?.video);
    return document.createElement('canvas').captureStream();
  });
  const [, pulpit = { deviceId: '' }] = await plugIn('Webcam', 'Pulpit');
  await plugIn('Pulpit', 'Webcam');
  const camera = new CameraStreams().acquire(pulpit.deviceId);
  await camera.stream;
  camera.release();
  expect(opened).toMatchObject([{ deviceId: { exact: 'video0' } }]);

  await plugIn('Webcam', 'Guest');
  await expect(new CameraStreams().acquire(pulpit.deviceId).stream).rejects.toThrow('not connected');
  expect(opened).toHaveLength(1);
});
