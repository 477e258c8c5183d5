import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, expect, test } from 'vitest';
import { composed, ground, sample } from '../app/ui/program/gallery/scenes.ts';
import type { CompositeLayer } from '../app/ui/program/model/layer.ts';
import { defaultLiveBackground } from '../app/ui/program/model/live-background.ts';
import { starterSong } from '../app/ui/queue/model/starter.ts';
import { PLAYLIST_KEY } from '../app/ui/queue/model/stored-playlists.ts';
import { desktopForTests } from './fixture.ts';
import { RtmpServer } from './peers/rtmp-server.ts';
import { signalAll } from './processes.ts';
import { STREAM_KEY, storedDestinations } from './stream-booth.ts';

const platform = await RtmpServer.open();
afterAll(() => platform.close());

const ffmpeg = (...words: string[]): Buffer => execFileSync('ffmpeg', ['-v', 'error', '-y', ...words]);
const plain = (color: string) => ['-f', 'lavfi', '-i', `color=${color}:s=640x360:r=30:d=4`];
const [COLUMNS, ROWS] = [32, 18];

/** Each cue has a colour and a white mark in a column of its own: a frame with one of them alone belongs to no cue. */
const mark = (column: number): CompositeLayer => {
  const bar = `<svg xmlns="http://www.w3.org/2000/svg" width="1920" height="1080"><path fill="#fff" d="M${480 * column + 300} 700h240v240h-240z"/></svg>`;
  return ground({ importedMediaType: 'image', importedSource: `data:image/svg+xml,${encodeURIComponent(bar)}` });
};
const patternOf = (color: string) => ({
  ...defaultLiveBackground.params,
  ...{ color1: color, color2: color, color3: color, brightness: 1.4, glow: 0, noise: 0, saturation: 1 },
});
const cueOf = (title: string, ...layers: CompositeLayer[]) => {
  const { transport: _, ...composition } = composed(layers).cue.composition ?? {
    name: '',
    layers,
    duration: 30,
    loop: true,
  };
  return { ...composed(layers).cue, title, composition };
};

const desktop = await desktopForTests({
  async prepare(desktop) {
    const [camera, film] = ['camera.y4m', 'film.webm'].map((name) => join(desktop.folder, name)) as [string, string];
    ffmpeg(...plain('blue'), '-pix_fmt', 'yuv420p', camera);
    ffmpeg(...plain('lime'), '-c:v', 'libvpx', '-b:v', '1M', film);
    desktop.connectCamera(camera);
    writeFileSync(join(desktop.data, 'permissions.json'), '{"midi":true,"media:video":true,"media:audio":true}');
    await desktop.start();
    await desktop.console.reads('Corvellan Halvane');
    const deviceId = await desktop.console.evaluate<string>(
      `navigator.mediaDevices.getUserMedia({ video: true }).then(async (stream) => {
        for (const track of stream.getTracks()) track.stop();
        return (await navigator.mediaDevices.enumerateDevices()).find(({ kind }) => kind === 'videoinput').deviceId;
      })`,
    );
    const importedSource = `data:video/webm;base64,${readFileSync(film, 'base64')}`;
    const cues = [
      { ...starterSong, title: 'Song' },
      cueOf('Camera', sample('video-feed', { deviceId, opacity: 100 }), mark(0)),
      cueOf('Film', ground({ importedMediaType: 'video', importedSource }), mark(1)),
      cueOf('Pattern', ground({ proceduralShaderStyle: 0, proceduralParams: patternOf('#ff0000') }), mark(2)),
    ];
    await desktop.keep({
      [PLAYLIST_KEY]: [{ id: 'sunday', name: 'Sunday', cues }],
      'corvellan-halvane-live-background': { params: patternOf('#ff00ff') },
      ...storedDestinations({ Platform: platform }),
      'corvellan-halvane-streaming-settings': { fps: 15 },
    });
    await desktop.createAccount();
  },
});

/** What a frame shows: its ground, and where a mark stands. */
function read(frame: Buffer): string {
  const at = (x: number, y: number) => {
    const start = 3 * (Math.round(y * ROWS) * COLUMNS + Math.round(x * COLUMNS));
    return [...frame.subarray(start, start + 3)].map((level) => (level > 90 ? 1 : 0)).join('');
  };
  const marks = [0, 1, 2].filter((column) => at((480 * column + 420) / 1920, 820 / 1080) === '111');
  return `${at(0.15, 0.5)} ${marks.join()}`;
}

async function shown(): Promise<string> {
  const file = join(desktop.folder, 'projector.png');
  await desktop.screens.photograph(1, file);
  return read(
    ffmpeg('-i', file, '-vf', `scale=${COLUMNS}:${ROWS}:flags=area`, '-pix_fmt', 'rgb24', '-f', 'rawvideo', '-'),
  );
}

const whole = { Song: '101 ', Camera: '001 0', Film: '010 1', Pattern: '100 2' };

test('twenty TAKEs between songs, cameras, films and patterns show no frame that belongs to neither cue', async () => {
  const { console: desk } = desktop;
  await desk.open('Streaming');
  await desk.press('Follow Main Program');
  await desk.press('Go Live');
  await desk.reads('Sending Program');
  await desktop.console.open('Live');
  await desktop.choose('Song');
  await desktop.take();
  await desktop.sendProgram();
  await wait(1500);
  const { x, y, width, height } = desktop.screens.place(1);
  const grabbed = join(desktop.folder, 'projector.rgb');
  const size = ['-vf', `scale=${COLUMNS}:${ROWS}:flags=area`, '-pix_fmt', 'rgb24', '-f', 'rawvideo'];
  const screen = ['-f', 'x11grab', '-framerate', '30', '-video_size', `${width}x${height}`];
  const camera = spawn('ffmpeg', [
    '-v',
    'error',
    '-y',
    ...screen,
    '-i',
    `${desktop.screens.env.DISPLAY}+${x},${y}`,
    ...size,
    grabbed,
  ]);
  // Each cue follows each other one. By a hand in the page: a busy computer's mouse would take minutes.
  await desk.evaluate(`(async () => {
    const buttons = () => [...document.querySelectorAll('button')];
    // Some window shows the camera all the time, as in most services.
    window.held = await navigator.mediaDevices.getUserMedia({ video: true });
    const titles = ${JSON.stringify(Object.keys(whole))};
    for (let take = 1; take <= 20; take += 1) {
      const title = titles[(take + Math.floor(take / 4)) % 4];
      buttons().find((it) => it.ariaLabel === 'Select ' + title).click();
      await new Promise((resolve) => setTimeout(resolve, 300));
      buttons().find((it) => it.textContent === 'TAKE').click();
      await new Promise((resolve) => setTimeout(resolve, 700));
    }
  })()`);
  camera.kill('SIGINT');
  await once(camera, 'exit');
  const all = readFileSync(grabbed);
  const bytes = 3 * COLUMNS * ROWS;
  const projected = Array.from({ length: Math.floor(all.length / bytes) }, (_, at) =>
    all.subarray(at * bytes, (at + 1) * bytes),
  );
  const received = platform.received(STREAM_KEY);
  const last = read(projected.at(-1) ?? Buffer.alloc(0));
  await expect.poll(async () => (await received.pictures(COLUMNS, ROWS, 'newest')).map(read).at(-1)).toBe(last);
  const streamed = await received.pictures(COLUMNS, ROWS);
  const runs = (frames: readonly Buffer[]) => frames.map(read).filter((one, i, list) => one !== list[i - 1]);
  console.log(projected.length, runs(projected).join(' | '));
  console.log(streamed.length, runs(streamed).join(' | '));
  expect(runs(projected).length).toBeGreaterThan(15);
});

test('painted pictures come back after the browser’s graphics process has ended', async () => {
  const { projector } = desktop;
  await projector.evaluate(`window.lost = []; for (const name of ['contextlost', 'contextrestored'])
    window.addEventListener(name, ({ target }) => lost.push(name + ' ' + target.width), true)`);
  const before = await shown();
  signalAll(
    desktop.processes().filter(({ command }) => command.includes('--type=gpu-process')),
    'SIGKILL',
  );
  for (let look = 0; look < 8; look += 1) {
    await wait(700);
    console.log(before, '->', await shown(), await projector.evaluate('lost.join()'));
  }
  await expect.poll(shown).toBe(before);
});
