// A block's way through a real plug-in's helper and back, and what that helper weighs.
import { readFileSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { Worker } from '../../../app/sound/vst3/vst3-worker.ts';
import { SYSTEM_PLUGINS } from '../../../e2e/peers/plugins.ts';
import { print } from '../measure.mjs';

/**
 * Has to be even: half of it is the place of the median, and a broken place such as 250.5 would
 * find nothing and print 0.
 */
const BLOCKS = 500;
const helper = fileURLToPath(new URL('../../../build/runtime/vst3/corvellan-vst3-host.exe', import.meta.url));

/**
 * One helper process serves the whole run. What `scan` finds is handed to `load`, and blocks are
 * processed only after that.
 */
export async function measure(): Promise<void> {
  const worker = new Worker(helper);
  try {
    const plugins = await worker.call('scan', { path: `${SYSTEM_PLUGINS}/ZamEQ2.vst3` });
    await worker.call('load', { plugins, sampleRate: 48_000 });
    // A sine at a quarter of full level, rounded to 32-bit floats.
    const pcm = Array.from({ length: 2048 }, (_, place) => Math.fround(Math.sin(place / 20) / 4));
    const times: number[] = [];
    while (times.length < BLOCKS) {
      const start = performance.now();
      await worker.call('process', { pcm, events: [], tempo: 120, beat: 0, playing: false });
      times.push(performance.now() - start);
      // The pause lies outside the timed part. It spaces the blocks out, so they don't follow each
      // other at full speed.
      await wait(20);
    }
    // Linux gives the resident memory in kB, hence the division by 1024 below. It is read after
    // the blocks, while the helper still runs. If the line is missing, the result is NaN.
    const kilobytes = Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${worker.pid}/status`, 'utf8'))?.[1]);
    print('a block through ZamEQ2 and back, median, ms', times.sort((a, b) => a - b)[BLOCKS / 2] ?? 0, 'at most 4');
    print('its helper, editor closed, MB', kilobytes / 1024, 'at most 150');
  } finally {
    worker.close();
  }
}
