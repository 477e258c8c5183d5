import { execFileSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { desktopForTests } from './fixture.ts';

const desktop = await desktopForTests();

const onProjector = (expression: string) =>
  desktop.projector.evaluate(`document.querySelector('video[src*="/uploads/"]')?.${expression} ?? null`);

/** Two seconds of film have 50 frames: more than that, and it has looped. */
async function expectFilmToLoop(): Promise<void> {
  await expect
    .poll(async () => Number(await onProjector('getVideoPlaybackQuality().totalVideoFrames')), { timeout: 30_000 })
    .toBeGreaterThan(60);
}

test('an uploaded film moves behind the words, also after a restart, until it is deleted', async () => {
  const film = join(desktop.folder, 'Sunday.mp4');
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    'testsrc2=s=640x360:r=25:d=2',
    '-pix_fmt',
    'yuv420p',
    film,
  ]);
  await desktop.console.unfold('Compositor video uploads 0 reusable videos');
  await desktop.console.giveFile('Add Video', film);
  await desktop.console.reads('Sunday.mp4 set as live video background');
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  await desktop.sendProgram();
  await expectFilmToLoop();

  await desktop.quit();
  await desktop.start();
  await desktop.console.reads('1 reusable video');
  await desktop.sendProgram();
  await expectFilmToLoop();

  await desktop.console.press('Show User Uploads');
  await desktop.console.reads('Use as Live BG');
  await desktop.photograph('uploads');
  await desktop.console.evaluate(`document.querySelector('[aria-label="Saved uploads"] button:last-child').click()`);
  await desktop.console.press('Yes, delete');
  await expect.poll(() => onProjector('src')).toBe(null);
  expect(readdirSync(join(desktop.data, 'service/uploads'))).toEqual([]);
});
