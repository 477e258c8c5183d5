/*
 * Measures what the mixer costs the processor with 48 strips: with sound in 8, with sound in all,
 * and with one fader moving. Each run prepares its sound, plays it, and divides the processor time
 * by the length. The last figure is relative to the run before it: 0.66 after 0.60 gives 1.10.
 */
import { print } from '../measure.mjs';
import { withPageScript } from '../page-script.mjs';

const SECONDS = 10;

export async function measure() {
  await withPageScript('mixer-renderings.ts', async (page, processorSeconds) => {
    /** @param {number} sounding */
    const share = async (sounding, moving = false) => {
      await page.evaluate(`bench.prepare(${SECONDS}, ${sounding}, ${moving})`);
      return (await processorSeconds('bench.play()')) / SECONDS;
    };
    // The browser is still busy with its own start.
    await share(8);
    print('48 strips, 8 with sound: share of a core', await share(8), 'at most 0.40');
    const all = await share(48);
    print('48 strips, all with sound: share of a core', all, 'at most 0.65');
    print('The same while one fader moves, of that', (await share(48, true)) / all, 'at most 1.20');
  });
}
