// From `npm start` to the window, for somebody who has set everything up and is signed in.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Desktop } from '../../../e2e/desktop.ts';
import { until } from '../../../e2e/patience.ts';
import { print } from '../measure.mjs';

const STARTS = 5;

const median = (times: readonly number[]): number => [...times].sort((a, b) => a - b)[times.length >> 1] ?? 0;

export async function measure(): Promise<void> {
  const desktop = await Desktop.open(mkdtempSync(join(tmpdir(), 'bench-start-')));
  try {
    await desktop.start();
    await desktop.createAccount();
    await desktop.quit();
    const windows: number[] = [];
    const consoles: number[] = [];
    while (windows.length < STARTS) {
      const began = performance.now();
      const passed = () => (performance.now() - began) / 1000;
      const started = desktop.start();
      await until('the window', () => desktop.showsConsole());
      windows.push(passed());
      await started;
      await desktop.console.reads('Preview + Program');
      consoles.push(passed());
      await desktop.quit();
    }
    print('from npm start to the window, median, s', median(windows), 'at most 1.2');
    print('until the console stands in it, median, s', median(consoles), 'at most 2.5');
  } finally {
    await desktop.close();
    rmSync(desktop.folder, { recursive: true, force: true });
  }
}
