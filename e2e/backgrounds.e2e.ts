import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { desktopDownloads } from '../app/shared/desktop-downloads.ts';
import { desktopForTests } from './fixture.ts';

const desktop = await desktopForTests();

const video = (key: string) => `document.querySelector('video[src*="${key}"]')`;

test('a pack is downloaded, previewed, and moves behind the words on the projector', async () => {
  const { console, projector } = desktop;
  // Without it, the foot of the window tells of that alone.
  await desktop.sendProgram();
  await console.reads('12 motion backgrounds installed locally');
  await console.reads('3 new or updated backgrounds available');
  await console.select('Live background category', 'Shared Gallery');
  await console.press('Download backgrounds');
  await console.reads('15 shared motion backgrounds');
  await console.reads('15 motion backgrounds installed locally');

  await console.select('Shared background collection', 'Seasons');
  await console.press('Preview First Snow');
  const afterSeeking = await console.evaluate(`new Promise((resolve) => {
    const video = ${video('first-snow')};
    video.onseeked = () => resolve([Math.floor(video.currentTime), video.duration, video.videoHeight]);
    video.pause();
    video.currentTime = 5.5;
  })`);
  expect(afterSeeking).toEqual([5, 8, 1080]);

  await console.press('Use background');
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  await projector.reads('Perfect submission, perfect delight,');
  const frames = () => projector.evaluate(`${video('first-snow')}?.getVideoPlaybackQuality().totalVideoFrames ?? 0`);
  await expect.poll(frames).toBeGreaterThan(10);
  await desktop.photograph('backgrounds');
});

test('a release for Windows isn’t offered to a console that runs from its source', async () => {
  const feeds = join(desktop.data, 'service/releases/downloads/desktop');
  mkdirSync(feeds, { recursive: true });
  const release = { version: '99.0.0', url: desktopDownloads.windows.url, size: 2 ** 20, sha256: '0'.repeat(64) };
  writeFileSync(join(feeds, 'latest.json'), JSON.stringify(release));
  await desktop.console.press('Maintenance');
  await desktop.console.pick('Check app updates');
  await desktop.console.reads('Corvellan runs from its source folder here.');
  await desktop.photograph('update');
});
