import { expect, onTestFinished, test } from 'vitest';
import { openRtspServer } from '../../e2e/peers/network-camera.ts';
import { JpegCutter } from './jpeg-cutter.ts';
import { PtzVideo } from './ptz-video.ts';
import { cameraLogin } from './testing/onvif-camera.ts';

const id = 'a'.repeat(24);
const [desk, projector] = [{}, {}];

function open(port: number, { ffmpeg = 'ffmpeg', isIntact = true } = {}) {
  const source = { url: `rtsp://127.0.0.1:${port}/small`, auth: cameraLogin };
  const cameras = { videoSource: async () => source, loginOf: () => source.auth, onVideoDisconnect(_id: string) {} };
  const video = new PtzVideo({ cameras, ffmpeg, verify: async () => isIntact });
  onTestFinished(() => video.close());
  const lend = async (window: object, camera = id) => (await video.handle(window, { op: 'open', id: camera })).lease;
  const frame = (window: object, lease: unknown) => video.handle(window, { op: 'frame', lease, sequence: 0 });
  return { video, source, cameras, lend, frame };
}

test('a refused video login is not tried again until the camera is connected anew, which interrupts no picture', async () => {
  const server = await openRtspServer();
  onTestFinished(server.close);
  const { video, source, lend, frame } = open(server.port);
  source.auth = { ...cameraLogin, password: 'wrong' };
  const refused = await lend(desk);
  await expect.poll(() => frame(desk, refused).catch(String)).toContain('Camera rejected its video login.');
  video.releaseOwner(desk);
  await expect(lend(desk)).rejects.toThrow('to retry its video login.');

  source.auth = cameraLogin;
  video.reset(id);
  const lease = await lend(desk);
  await expect.poll(async () => (await frame(desk, lease)).frame).toBeInstanceOf(Buffer);
  await expect(frame(projector, lease)).rejects.toThrow('Camera connection ended.');
  video.reset(id);
  expect((await frame(desk, lease)).frame).toBeInstanceOf(Buffer);

  source.auth = { ...cameraLogin, password: 'new' };
  video.reset(id);
  await expect(frame(desk, lease)).rejects.toThrow('Camera connection ended.');
});

test('the picture of a camera that was disconnected ends', async () => {
  const server = await openRtspServer();
  onTestFinished(server.close);
  const { cameras, lend, frame } = open(server.port);
  const lease = await lend(desk);
  cameras.onVideoDisconnect(id);
  await expect(frame(desk, lease)).rejects.toThrow('Camera connection ended.');
});

test('four cameras can be open, each in eight views', async () => {
  const { video, lend, frame } = open(9, { ffmpeg: '/nowhere' });
  const [lease] = await Promise.all(Array.from({ length: 8 }, () => lend(desk)));
  await expect(lend(projector)).rejects.toThrow('already in use by eight views');
  await Promise.all(['b', 'c', 'd'].map((letter) => lend(projector, letter.repeat(24))));
  await expect(lend(projector, 'e'.repeat(24))).rejects.toThrow('Up to four network cameras');
  await expect.poll(() => frame(desk, lease).catch(String)).toContain('Network video reader could not start.');
  video.releaseOwner(desk);
  await lend(projector, 'e'.repeat(24));
});

test('a decoder that was changed is not run', () =>
  expect(open(9, { isIntact: false }).lend(desk)).rejects.toThrow('Installed video reader could not be verified.'));

test('pictures are cut wherever the chunks end, and none is endless', () => {
  const cutter = new JpegCutter();
  const cut = (hex: string) => cutter.cut(Buffer.from(hex, 'hex')).map((frame) => frame.toString('hex'));
  expect(['00ffd900ffd801ff', 'd9ffd802ffd9ffd8'].map(cut)).toEqual([[], ['ffd801ffd9', 'ffd802ffd9']]);
  expect(() => cutter.cut(Buffer.alloc(4 * 1024 * 1024))).toThrow('exceeded the supported size');
});
