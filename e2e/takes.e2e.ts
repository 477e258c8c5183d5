import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { composed, ground, sample } from '../app/ui/program/gallery/scenes.ts';
import type { CompositeLayer } from '../app/ui/program/model/layer.ts';
import { defaultLiveBackground } from '../app/ui/program/model/live-background.ts';
import { starterSong } from '../app/ui/queue/model/starter.ts';
import { PLAYLIST_KEY } from '../app/ui/queue/model/stored-playlists.ts';
import { desktopForTests } from './fixture.ts';
import { until } from './patience.ts';
import { signalAll } from './processes.ts';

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
    writeFileSync(join(desktop.data, 'permissions.json'), '{"midi":true,"media:video":true}');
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

const asFrames = ['-vf', `scale=${COLUMNS}:${ROWS}:flags=area`, '-pix_fmt', 'rgb24', '-f', 'rawvideo'];

/** What the projector shows now. */
async function shown(): Promise<string> {
  const file = join(desktop.folder, 'projector.png');
  await desktop.screens.photograph(1, file);
  return read(ffmpeg('-i', file, ...asFrames, '-'));
}

/** Films the projector until the returned function is called, which gives every frame. */
function filmProjector(): () => Promise<readonly Buffer[]> {
  const { x, y, width, height } = desktop.screens.place(1);
  const file = join(desktop.folder, 'projector.rgb');
  const screen = ['-f', 'x11grab', '-framerate', '30', '-video_size', `${width}x${height}`];
  const source = `${desktop.screens.env.DISPLAY}+${x},${y}`;
  const camera = spawn('ffmpeg', ['-v', 'error', '-y', ...screen, '-i', source, ...asFrames, file]);
  return async () => {
    const ended = once(camera, 'exit');
    camera.kill('SIGINT');
    await ended;
    const [all, size] = [readFileSync(file), 3 * COLUMNS * ROWS];
    return Array.from({ length: Math.floor(all.length / size) }, (_, at) => all.subarray(at * size, (at + 1) * size));
  };
}

const whole = { Song: '101 ', Camera: '001 0', Film: '010 1', Pattern: '100 2' };

/** Each cue follows each other one. By a hand in the page: a busy computer's mouse would take minutes. */
const takeTwenty = `(async () => {
  const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));
  const press = (isIt) => [...document.querySelectorAll('button')].find(isIt).click();
  const titles = ${JSON.stringify(Object.keys(whole))};
  // Some window shows the camera all the time, as in most services.
  const camera = await navigator.mediaDevices.getUserMedia({ video: true });
  for (let take = 1; take <= 20; take += 1) {
    const title = titles[(take + Math.floor(take / 4)) % 4];
    press((it) => it.ariaLabel === 'Select ' + title);
    await wait(200);
    press((it) => it.textContent === 'TAKE');
    await wait(500);
  }
  for (const track of camera.getTracks()) track.stop();
})()`;

test('twenty TAKEs between songs, cameras, films and patterns show no frame that belongs to neither cue', async () => {
  await desktop.sendProgram();
  // On a busy computer the first camera of a window may need more than the second for which the last picture stays.
  await desktop.choose('Camera');
  await desktop.take();
  await expect.poll(shown).toBe(whole.Camera);

  // Nor may it need so long for any picture that this comes unfinished, as it should then.
  await desktop.projector.evaluate(`{
    const now = performance.now.bind(performance);
    const began = now();
    performance.now = () => began + (now() - began) / 10;
  }`);
  const frames: string[] = [];
  const changed = () => frames.filter((one, at) => one !== frames[at - 1]);
  const changes = async () => {
    const stopFilming = filmProjector();
    await desktop.console.evaluate(takeTwenty);
    frames.push(...(await stopFilming()).map(read));
    return changed().length;
  };
  // A cue that comes late is overtaken by the next.
  await expect.poll(changes, { timeout: 90_000 }).toBeGreaterThan(8);
  // The song's words come at once, over the ground that stood there, until their own is there.
  const isWordsOverLast = (one: string, at: number) => one === changed()[at - 1]?.replace(/ .*/, ' ');
  expect(new Set(changed().filter((one, at) => !isWordsOverLast(one, at)))).toEqual(new Set(Object.values(whole)));
});

test('painted pictures come back after the browser’s graphics process has ended', async () => {
  const before = await shown();
  const graphics = desktop.processes().filter(({ command }) => command.includes('--type=gpu-process'));
  signalAll(graphics, 'SIGKILL');
  await until('other graphics', async () =>
    desktop.processes().some(({ command, pid }) => command.includes('--type=gpu-process') && pid !== graphics[0]?.pid),
  );
  await expect.poll(shown).toBe(before);
});
