import { expect, test, vi } from 'vitest';
import { ConsolePage } from '../windows/console-page.ts';
import { openConsole } from '../windows/testing/open-console.ts';
import { cameraVideoRequests, guardCameras, ptzRequests } from './camera-requests.ts';
import { PtzCameras } from './ptz-cameras.ts';
import { PtzVideo } from './ptz-video.ts';

const handlers = {
  ptz: ptzRequests(new PtzCameras(), new PtzVideo()),
};

test.each([
  ['ptz', { op: 'list', name: 'x'.repeat(8192) }, 'PTZ control unavailable.'],
  ['ptz', 'list', 'PTZ control unavailable.'],
] as const)('%s refuses case %#', async (name, request, refusal) => {
  await expect(handlers[name](request, await openConsole())).rejects.toThrow(refusal);
});

test('a lease that is made while its window reloads is given back', async () => {
  const window = await openConsole();
  const video = new PtzVideo();
  vi.spyOn(video, 'handle').mockImplementation(() => window.load(window.url).then(() => ({ lease: 'late' })));
  const release = vi.spyOn(video, 'release');
  await expect(cameraVideoRequests(video)({ op: 'open' }, window)).rejects.toThrow('Camera window closed.');
  expect(release).toHaveBeenCalledWith('late');
});

test('cameras stand still while the operator is elsewhere', async () => {
  const window = await openConsole();
  const cameras = new PtzCameras();
  const stopAll = vi.spyOn(cameras, 'stopAll');
  guardCameras(cameras, new ConsolePage(window));
  window.emit('blur');
  expect([cameras.motionAllowed, stopAll.mock.calls.length]).toEqual([false, 1]);
  window.emit('focus');
  window.emit('page-gone');
  expect([cameras.motionAllowed, stopAll.mock.calls.length]).toEqual([true, 2]);
});
