import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { colorOf, connectCamera, openCameraBooth } from './camera-booth.ts';
import { desktopForTests, startWithAccount } from './fixture.ts';
import { needs } from './peers/needs.ts';

const [GREEN, WORDS, BLUE_OVER_GREEN, RED] = ['040', '001', '012', '400'];

let booth: Awaited<ReturnType<typeof openCameraBooth>>;
afterAll(() => booth?.close());
const desktop = await desktopForTests({ prepare: async () => {} });
beforeEach(async (test) => {
  needs(test, 'root');
  if (booth) return;
  booth = await openCameraBooth(desktop);
  await startWithAccount(desktop);
});

const projector = (down = 0.12) => expect.poll(() => colorOf(desktop.projector, desktop.folder, down));
const decoders = () => desktop.processes().filter(({ command }) => command.includes('image2pipe'));

test('a camera is found, moved, and put on air', async () => {
  const { console } = desktop;
  const { heard } = booth.camera.onvif;
  await desktop.sendProgram();
  await connectCamera(desktop);
  const release = await console.hold('Left');
  await expect.poll(() => heard).toContain('move -0.6 0 0 PT1.5S');
  await release();
  await expect.poll(() => heard.at(-1)).toBe('stop');
  await desktop.photograph('camera-dialog');
  await console.press('Load network video in Live preview');
  await desktop.take();
  await projector().toBe(GREEN);
  expect(decoders()).toHaveLength(1);

  const files = [desktop.log, join(desktop.data, 'PtzCameras', 'ptz-cameras.v1.json')];
  const written = [...files.map((file) => readFileSync(file, 'utf8')), ...desktop.processes().map((it) => it.command)];
  expect(written.join()).not.toMatch(/crew|cret:|cret%/);
});

test('its picture says that the cable is out, and comes back, also after a crash of the host', async () => {
  await booth.camera.pull();
  await projector().toBe(WORDS);
  await booth.camera.plug();
  await projector().toBe(GREEN);
  const before = decoders();
  desktop.kill('host');
  await expect.poll(() => decoders().some(({ pid }) => pid !== before[0]?.pid)).toBe(true);
  await projector().toBe(GREEN);
});

test('the decoder ends with the last view', async () => {
  await desktop.choose('Prayer Night');
  await desktop.take();
  await expect.poll(decoders).toEqual([]);
});

test('a web link lets the camera beneath it through', async () => {
  const { console } = desktop;
  await console.open('Compositor');
  await console.select('Default camera for new layers', 'Pulpit camera (network)');
  await console.press('Web Link');
  await console.reads('Add a web link in the layer settings.');
  await console.fill('Web Link URL', booth.linkTo('/still'));
  await console.key('Enter');
  await desktop.photograph('camera-compositor');
  await console.press('Send');
  await desktop.take();
  await projector(0.87).toBe(BLUE_OVER_GREEN);
  await desktop.photograph('camera-web-link');
});

test('a shared window reaches the projector without any network', async () => {
  const { console } = desktop;
  await booth.cutOff();
  // In place of the picker, which is no page.
  await console.evaluate(`navigator.mediaDevices.getDisplayMedia = async () => {
    const brush = Object.assign(document.createElement('canvas').getContext('2d'), { fillStyle: 'red' });
    setInterval(() => brush.fillRect(0, 0, 300, 150), 50);
    return (window.shared = brush.canvas.captureStream());
  }`);
  await console.open('Compositor');
  await console.press('Screen Capture');
  await console.press('Send');
  await desktop.take();
  await projector(0.5).toBe(RED);

  // Somebody closes it, or has stopped sharing it in the browser.
  await console.evaluate(`{
    const [track] = shared.getTracks();
    track.stop();
    track.dispatchEvent(new Event('ended'));
  }`);
  await console.reads('was closed, or is no longer shared');
  await projector(0.5).not.toBe(RED);
});
