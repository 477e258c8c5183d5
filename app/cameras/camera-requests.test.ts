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

test('no camera turns on while the operator is elsewhere or the console dies, but one reaches its saved shot', async () => {
  const { camera, cameras, window, ask, connect } = await open();
  await connect();
  guardCameras(cameras, new ConsolePage(window));
  await ask('preset-go', { token: '2' });
  const hold = { gesture: 'gesture-1', begin: true, pan: 1 };
  for (const event of ['blur', 'page-gone'] as const) {
    camera.heard.length = 0;
    window.emit(event);
    await ask('list');
    expect(camera.heard).toEqual([]);
    window.emit('focus');
    await ask('move', hold);
    window.emit(event);
    await expect.poll(() => camera.heard.at(-1)).toBe('stop');
  }
  window.emit('blur');
  await expect(ask('move', hold)).rejects.toThrow('Return to Corvellan');
});
