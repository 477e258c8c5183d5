import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { PROGRAM_CHANNEL_NAME } from '../app/ui/outputs/model/program-message.ts';
import { composed, ground } from '../app/ui/program/gallery/scenes.ts';
import { starterSong } from '../app/ui/queue/model/starter.ts';
import { PLAYLIST_KEY } from '../app/ui/queue/model/stored-playlists.ts';
import type { Page } from './door.ts';
import { desktopForTests } from './fixture.ts';

/** A portrait by NASA, in the public domain. */
const astronaut = fileURLToPath(new URL('astronaut.jpg', import.meta.url));

const [COLUMNS, ROWS] = [16, 9];
const patches = Array.from({ length: COLUMNS * ROWS }, (_, at) => {
  const color = [53, 101, 29].map((stride) => (at * stride) % 256).join();
  return `<path d="M${at % COLUMNS} ${Math.floor(at / COLUMNS)}h1v1h-1z" fill="rgb(${color})"/>`;
});
const chartImage = `<svg xmlns="http://www.w3.org/2000/svg" width="1920" height="1080" viewBox="0 0 16 9">${patches.join('')}</svg>`;
const chart = composed([
  ground({ importedMediaType: 'image', importedSource: `data:image/svg+xml,${encodeURIComponent(chartImage)}` }),
]).cue;

const song = { ...starterSong, content: Array.from({ length: 12 }, (_, line) => `Line ${line}`).join('\n') };

const ffmpeg = (...words: string[]): Buffer => execFileSync('ffmpeg', ['-v', 'error', '-y', ...words]);

const desktop = await desktopForTests({
  async prepare(desktop) {
    const film = join(desktop.folder, 'camera.y4m');
    ffmpeg('-i', astronaut, '-pix_fmt', 'yuv420p', film);
    desktop.connectCamera(film);
    writeFileSync(join(desktop.data, 'permissions.json'), '{"midi":true,"media:video":true}');
    await desktop.start();
    await desktop.keep({
      [PLAYLIST_KEY]: [{ id: 'sunday', name: 'Sunday', cues: [song, { ...chart, title: 'Chart' }] }],
      'corvellan-halvane-live-background': { params: { speed: 0 } },
    });
    await desktop.createAccount();
    await desktop.sendProgram();
  },
});

/** Red, green and blue in the middle of each patch of what a page shows, after any more filters. */
async function colorsOf(page: Page, ...filters: string[]): Promise<number[]> {
  const file = join(desktop.folder, 'seen.png');
  await page.capture(file);
  const middles = ['format=rgb24', `scale=${COLUMNS}:${ROWS}:flags=neighbor`, ...filters].join();
  return [...ffmpeg('-i', file, '-vf', middles, '-pix_fmt', 'rgb24', '-f', 'rawvideo', '-')];
}

const furthest = (one: number[], other: number[]): number =>
  Math.max(...one.map((level, at) => Math.abs(level - (other[at] ?? 0))));

/** Bends every channel and mixes them, so that a table read in the wrong order would show. */
function cubeFile(size: number): string {
  const rows = Array.from({ length: size ** 3 }, (_, point) => {
    const [red = 0, green = 0, blue = 0] = [1, size, size * size].map(
      (by) => (Math.floor(point / by) % size) / (size - 1),
    );
    return [0.7 * red ** 2 + 0.3 * blue, Math.sin(1.5 * green) * (1 - 0.3 * red), 1 - blue * green].map((level) =>
      level.toFixed(5),
    );
  });
  return `LUT_3D_SIZE ${size}\n${rows.map((row) => row.join(' ')).join('\n')}\n`;
}

test('a .cube file colors the projector as ffmpeg would, after TAKE and after a restart of the console', async () => {
  const { console, projector } = desktop;
  const cube = join(desktop.folder, 'look.cube');
  writeFileSync(cube, cubeFile(17));
  await desktop.choose('Chart');
  await desktop.take();
  await expect.poll(async () => (await colorsOf(projector)).slice(3, 6)).toEqual([53, 101, 29]);
  const [plain, wanted] = [await colorsOf(projector), await colorsOf(projector, `lut3d=${cube}:interp=trilinear`)];
  expect(furthest(plain, wanted)).toBeGreaterThan(100);

  await console.press('◈ Master LUTs ▾');
  await console.press('+ LUT layer');
  await console.giveFile('Browse LUT…', cube);
  await console.reads('look.cube / Enabled / 100%');
  expect(await colorsOf(projector)).toEqual(plain);
  await desktop.take();
  await expect.poll(async () => furthest(await colorsOf(projector), wanted)).toBeLessThanOrEqual(3);

  await expect.poll(() => desktop.leftOff('data.programMasterEffects.colorLayers?.[0].lut.values.sha256')).toBeTruthy();
  await console.reload();
  await console.press('◈ Master LUTs ▾');
  await console.reads('look.cube / Enabled / 100%');
  await projector.reload();
  await expect.poll(async () => furthest(await colorsOf(projector), wanted)).toBeLessThanOrEqual(3);
});

test('a shipped LUT of 65 points makes the step of a song hardly longer', async () => {
  const { console, projector } = desktop;
  await console.select('Built-in and downloaded LUT', 'Golden highlights');
  await console.reads('Golden highlights applied');
  await expect
    .poll(() => desktop.leftOff('data.previewMasterEffects.colorLayers[0].lut.values.length'))
    .toBe(3 * 65 ** 3);
  await console.press('Close master LUTs');
  await desktop.choose(song.title);
  await desktop.take();
  await projector.evaluate(`{
    window.heard = new BroadcastChannel('${PROGRAM_CHANNEL_NAME}');
    heard.onmessage = ({ data: { masterEffects } }) => (heard.look = JSON.stringify(masterEffects));
  }`);
  // The table may still be on its way to the disk.
  await expect
    .poll(async () => {
      await console.press('Next live lyric lines');
      await console.press('Previous live lyric lines');
      return projector.evaluate(`heard.look?.includes('Golden highlights') && heard.look.length < 10000`);
    })
    .toBe(true);
  await console.press('◈ Master LUTs ▾');
  await console.press('Remove LUT 1');
  await console.press('Yes, delete');
  await console.press('Close master LUTs');
  await desktop.take();
});

test('a person is cut out of a camera that the console and two outputs show', async () => {
  const { console } = desktop;
  await desktop.openOutput('Aux monitor output', 'clean');
  await console.press('Clear screen');
  await console.select('Live background category', 'Camera Feed');
  await console.select('Background camera', 'camera.y4m');
  const outputs = [desktop.projector, desktop.output('output-aux')];
  /** Whether the wall, and whether the face, is lit on each output. */
  async function lit(): Promise<boolean[]> {
    const seen: boolean[] = [];
    for (const output of outputs) {
      const colors = await colorsOf(output);
      seen.push(...[COLUMNS + 10, 3 * COLUMNS + 7].map((patch) => (colors[3 * patch] ?? 0) > 100));
    }
    return seen;
  }
  await expect.poll(lit).toEqual([true, true, true, true]);

  await console.select('Background removal method', 'AI person cutout');
  await expect
    .poll(
      async () => {
        // On a busy computer it gives up, as it should.
        if (/AI .*(bypassed|retained)/.test(await console.words())) await console.press('Retry AI');
        return lit();
      },
      { timeout: 90_000 },
    )
    .toEqual([false, true, false, true]);
  await desktop.photograph('cut-out');
});
