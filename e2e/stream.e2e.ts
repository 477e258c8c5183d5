import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { desktopForTests } from './fixture.ts';
import { until } from './patience.ts';
import { Film } from './peers/film.ts';
import { RtmpServer } from './peers/rtmp-server.ts';
import { openBoothSound, tone } from './peers/sound-server.ts';
import { difference, goLive, STREAM_KEY, storedDestinations } from './stream-booth.ts';

const [sound, Home, Hall] = await Promise.all([openBoothSound(), RtmpServer.open(), RtmpServer.open()]);
afterAll(async () => void (await Promise.all([sound, Home, Hall].map((peer) => peer.close()))));

const desktop = await desktopForTests({
  async prepare(desktop) {
    writeFileSync(join(desktop.folder, 'user-dirs.dirs'), `XDG_DOWNLOAD_DIR="${desktop.folder}"\n`);
    sound.play('Microphone', tone(1000, 0.1));
    desktop.connectSound(sound);
    await desktop.start();
    await desktop.keep({
      ...storedDestinations({ Home, Hall }),
      'corvellan-halvane-streaming-settings': { fps: 5 },
      // Stream and projector can be compared only while their background stands still.
      'corvellan-halvane-live-background': { params: { speed: 0 } },
    });
    await desktop.createAccount();
  },
});

const atHome = Home.received(STREAM_KEY);
const small = (film: Film, which?: 'newest') => film.pictures(96, 54, which);
const encoders = () => desktop.processes().filter(({ command }) => command.includes('rtmp://'));

/** In hertz, near its end, by the usual time from one swing to the next: a busy machine loses some of them. */
async function pitchOf(film: Film): Promise<number> {
  const second = (await film.sound()).slice(-1.5 * Film.sampleRate, -0.5 * Film.sampleRate);
  const swings = [...second.keys()].filter((at) => (second[at - 1] ?? 0) < 0 && (second[at] ?? 0) >= 0);
  const lengths = swings.map((at, turn) => at - (swings[turn - 1] ?? 0)).sort((one, other) => one - other);
  return Math.round(Film.sampleRate / (lengths[lengths.length >> 1] ?? 1) / 100) * 100;
}

test('one press sends the taken slide and the sound to both servers', async () => {
  const { console, projector } = desktop;
  await goLive(desktop, 'Stream + Record');
  await console.open('Live');
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  await desktop.sendProgram();
  await projector.reads('Perfect submission, perfect delight,');

  const projected = new Film(join(desktop.folder, 'projected.png'));
  const isOff = async (film: Film, which?: 'newest') => {
    await projector.capture(projected.file);
    const [[meant], seen] = await Promise.all([small(projected), small(film, which)]);
    const picture = seen.at(which ? -1 : 0);
    return meant && picture ? difference(meant, picture) : 255;
  };
  for (const film of [atHome, Hall.received(STREAM_KEY)]) {
    await expect.poll(() => isOff(film, 'newest')).toBeLessThan(3);
    await expect.poll(() => pitchOf(film)).toBe(1000);
    expect(await film.tracks()).toMatchObject({
      video: { codec_name: 'h264', width: 1280, height: 720 },
      audio: { codec_name: 'aac' },
    });
  }
  // The psalm stood there first.
  expect(await isOff(atHome)).toBeGreaterThan(4);
  // Nothing moves, and the platforms get the rate that they were promised, with a key picture every two seconds.
  const keysOf = (frames: Awaited<ReturnType<typeof atHome.frames>>) =>
    frames.filter(({ isKey }) => isKey).map(({ at }) => at);
  // Less of it would say nothing of a rate.
  await expect.poll(async () => keysOf(await atHome.frames()).length).toBeGreaterThan(5);
  const frames = await atHome.frames();
  const keys = keysOf(frames);
  const [from = 0, to = 0] = [keys[1], keys.at(-1)];
  const bytes = frames.filter(({ at }) => at >= from && at < to).reduce((sum, frame) => sum + frame.bytes, 0);
  expect(Math.abs((8 * bytes) / 1000 / (to - from) / 2800 - 1)).toBeLessThan(0.05);
  expect(to - from).toBeCloseTo(2 * (keys.length - 2), 1);
});

test('a server dies: it is named, the other goes on, and it comes back on air by itself', async () => {
  const { console } = desktop;
  const toHome = () => encoders().find(({ command }) => command.includes(Home.url))?.pid;
  const sender = toHome();
  await console.open('Streaming');
  await Hall.stop();
  await console.reads('Hall: network connection failed');
  await desktop.photograph('stream');
  await Hall.start();
  await console.reads('2 of 2 destination(s) sending');
  expect(toHome()).toBe(sender);

  await console.tick('Hall');
  await console.reads('1 of 1 destination(s) sending');
  await expect.poll(() => encoders().length).toBe(1);
});

test('a film that begins in a minimised console moves in the stream', async () => {
  const { console } = desktop;
  await console.open('Live');
  await console.select('Live background category', 'Shared Gallery');
  await console.press('Preview Festival');
  await console.reads('Use background');
  await desktop.minimiseConsole();
  await console.evaluate(
    `[...document.querySelectorAll('button')].find((it) => it.textContent === 'Use background').click()`,
  );
  const movements = async () => {
    const last = (await small(atHome, 'newest')).slice(-10);
    return last.filter((picture, at) => difference(picture, last[at - 1] ?? picture) > 0.2).length;
  };
  await expect.poll(movements).toBeGreaterThan(5);
});

test('a quit ends every encoder, and the recording is there at the next start', async () => {
  expect(await desktop.quit()).toBe(0);
  await expect.poll(() => desktop.processes()).toEqual([]);
  const diagnostics = join(desktop.data, 'Diagnostics');
  const logs = [desktop.log, ...readdirSync(diagnostics).map((name) => join(diagnostics, name))];
  expect(logs.map((log) => readFileSync(log, 'utf8')).join()).not.toContain(STREAM_KEY);

  await desktop.start();
  await desktop.console.open('Streaming');
  await desktop.console.press('Download');
  const name = await until('the download', async () => readdirSync(desktop.folder).find((one) => one.endsWith('.mp4')));
  const recording = new Film(join(desktop.folder, name));
  await expect
    .poll(() => recording.tracks())
    .toMatchObject({
      video: { codec_name: 'h264', width: 1920, height: 1080 },
      audio: { codec_name: 'aac' },
    });
  // On a busy computer the last picture comes seconds before the sound ends.
  const lastPicture = (await recording.frames()).at(-1)?.at ?? 0;
  expect(Math.abs(((await recording.length()) ?? 0) - lastPicture)).toBeLessThan(5);
  expect((await recording.sound()).some((sample) => sample > 0.05)).toBe(true);
  expect((await recording.frames()).length).toBeGreaterThan(20);
});

test('a console that is loaded again says that stream and recording have ended, and what is missing', async () => {
  const { console } = desktop;
  await console.press('Stream + Record');
  await console.reads('Sending Program');
  await console.reload();
  await console.reads('The stream ended with the console’s last page.');
  await console.reads('The recording ended with the console’s last page: nothing is recorded since');
  await console.press('Go Live');
  await console.reads('Sending Program');
  await console.press('Record Only');
  await until('what is missing', async () =>
    /Missing: [\d:]+ [AP]M to [\d:]+ [AP]M \(\d+ s\)/.test(await console.words()),
  );
});
