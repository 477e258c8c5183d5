/*
 * Measures what sound effects cost the processor, first one kind at a time and then in a full
 * service. Each preparation sets up what the following `bench.play()` plays, and the processor
 * time spent on it is divided by the length: 0.6 seconds of work in 10 are 6 % of a core.
 */
import { print } from '../measure.mjs';
import { withPageScript } from '../page-script.mjs';

const SECONDS = 10;

export async function measure() {
  await withPageScript('effect-renderings.ts', async (page, processorSeconds) => {
    /** @param {string} preparation */
    const share = async (preparation) => {
      await page.evaluate(preparation);
      return (await processorSeconds('bench.play()')) / SECONDS;
    };
    // The browser is still busy with its own start.
    await share(`bench.prepareService(${SECONDS / 2})`);
    for (const kind of await page.evaluate('bench.kinds')) {
      print(`${kind}: % of a core`, 100 * (await share(`bench.prepareEffect(${SECONDS}, '${kind}')`)), 'at most 6');
    }
    const service = await share(`bench.prepareService(${SECONDS})`);
    print('48 strips, 8 compressors, Denoise, 2 reverbs: % of a core', 100 * service, 'at most 80');
  });
}
