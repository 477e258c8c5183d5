import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Desktop, operator } from '../../../e2e/desktop.ts';
import { openBoothSound } from '../../../e2e/peers/sound-server.ts';
import { longSong } from '../long-song.ts';
import { print } from '../measure.mjs';
import { withPageScript } from '../page-script.mjs';

const SECONDS = 60;

/** The real program, with the studio in front. */
async function playLongSong(): Promise<void> {
  const sound = await openBoothSound();
  const desktop = await Desktop.open(mkdtempSync(join(tmpdir(), 'bench-')), [{ width: 1600, height: 1000 }]);
  try {
    desktop.connectSound(sound);
    await desktop.start();
    await desktop.keep({ [`corvellan-song-v1:${encodeURIComponent(operator.email)}`]: JSON.stringify(longSong()) });
    await desktop.createAccount();
    const { console } = desktop;
    await console.open('Audio');
    await console.press('Recorder');
    await console.press('▶ Play');
    await console.reads('Playing through mixer and effects');
    await wait(1000 * (SECONDS + 1));
    const position = await console.evaluate<string>(
      `document.querySelector('[aria-label="Song position"]').textContent`,
    );
    const [bar = 0, beat = 0] = position.split(':').map(Number);
    const stopped = (await console.words()).includes('could not keep up') ? ', but it stopped' : '';
    print(
      '16 tracks, 20,000 notes: seconds played',
      ((bar - 1) * 4 + beat - 1) / 2,
      `${SECONDS} without stopping${stopped}`,
    );
  } finally {
    await desktop.close();
    await sound.close();
    rmSync(desktop.folder, { recursive: true, force: true });
  }
}

export async function measure(): Promise<void> {
  await withPageScript('song-renderings.ts', async (page, processorSeconds) => {
    print(
      '64 voices of "grand": share of their time',
      (await processorSeconds('bench.renderVoices(5)')) / 5,
      'below 1',
    );
    print('one note added to 20,000: ms', await page.evaluate<number>('bench.addNote()'), 'at most 10');
  });
  await playLongSong();
}
