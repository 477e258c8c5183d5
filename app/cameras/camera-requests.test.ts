import { expect, test } from 'vitest';
import { ConsolePage } from '../windows/console-page.ts';
import { openConsole } from '../windows/testing/open-console.ts';
import { cameraVideoRequests, guardCameras, ptzRequests } from './camera-requests.ts';
import { PtzVideo } from './ptz-video.ts';
import { openCameras } from './testing/open-cameras.ts';

async function open() {
  const opened = await openCameras();
  const video = new PtzVideo({ cameras: opened.cameras, ffmpeg: 'ffmpeg', verify: async () => true });
  return { ...opened, video, window: await openConsole() };
}

test.each([[{ op: 'list', name: 'x'.repeat(8192) }], ['list']])('request %# is refused', async (request) => {
  const { cameras, video, window } = await open();
  await expect(ptzRequests(cameras, video)(request, window)).rejects.toThrow('PTZ control unavailable.');
});

test('a window that reloads while its lease is made gets none', async () => {
  const { video, window, id, connect } = await open();
  await connect();
  const opening = cameraVideoRequests(video)({ op: 'open', id }, window);
  window.emit('navigation', window.url);
  await expect(opening).rejects.toThrow('Network video unavailable.');
});

test('cameras stand still while the operator is elsewhere, and when the console dies', async () => {
  const { camera, cameras, window, ask, connect } = await open();
  await connect();
  guardCameras(cameras, new ConsolePage(window));
  window.emit('blur');
  await expect(ask('move', { gesture: 'gesture-1', begin: true, pan: 1 })).rejects.toThrow('Return to Corvellan');
  await expect.poll(() => camera.heard).toEqual(['stop']);
  window.emit('focus');
  expect(cameras.motionAllowed).toBe(true);
  window.emit('page-gone');
  await expect.poll(() => camera.heard).toEqual(['stop', 'stop']);
});
