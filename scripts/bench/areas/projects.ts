// A large production: how big its file gets, and how long the console stands still while it is saved, opened and recalled.
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { Desktop, operator } from '../../../e2e/desktop.ts';
import { print } from '../measure.mjs';

const SNAPSHOTS = 60;
const SONGS = 2000;
const POINTS = 64;
const SETTLED_MS = 2000;

const times = <T>(length: number, make: (index: number) => T): T[] => Array.from({ length }, (_, index) => make(index));

const lut = {
  name: 'Sanctuary',
  size: POINTS,
  values: times(POINTS ** 3 * 3, (index) => Number(Math.abs(Math.sin(index)).toFixed(6))),
  domainMin: [0, 0, 0],
  domainMax: [1, 1, 1],
  enabled: true,
  strength: 1,
};
const masterEffects = { bypass: false, items: [], lut };

const production = {
  'corvellan-halvane-library': times(SONGS, (song) => ({
    id: `song-${song}`,
    name: `Song ${song}`,
    type: 'song',
    detail: '',
    content: `Verse of song ${song}\n${'Amazing grace! how sweet the sound,\n'.repeat(30 + (song % 20))}`,
  })),
  [`corvellan-halvane-auto-resume:${operator.email}`]: {
    id: 'auto-resume',
    kind: 'progress',
    name: 'Sunday',
    accountEmail: operator.email,
    savedAt: new Date().toISOString(),
    data: { previewMasterEffects: masterEffects, programMasterEffects: masterEffects },
  },
};

export async function measure(): Promise<void> {
  const desktop = await Desktop.open(mkdtempSync(join(tmpdir(), 'bench-projects-')));
  const { folder } = desktop;
  const file = join(folder, 'Sunday.corvellan-project');

  /** What the console's page does until it says these words, and how long it stood still for that. */
  async function stoodStill(name: string, words: string, action: () => Promise<void>): Promise<void> {
    const { console: desk } = desktop;
    await desk.evaluate('longTasks.length = 0');
    const began = performance.now();
    await action();
    await desk.reads(words);
    const seconds = (performance.now() - began) / 1000;
    // What follows is a part of it: the workspaces draw, and the state is stored.
    await wait(SETTLED_MS);
    const longTasks = await desk.evaluate<number[]>('longTasks');
    print(
      `${name}: the page stood still, ms`,
      Math.max(0, ...longTasks),
      `at most 100; it took ${seconds.toFixed(1)} s`,
    );
  }

  try {
    await desktop.start();
    const { console: desk } = desktop;
    await desktop.keep(production);
    await desktop.createAccount();
    // From the first change on, the table of the LUT has its own place in the store, as after an import.
    await desktop.choose('Prayer Night');
    await wait(SETTLED_MS);
    await desk.reload();
    await desk.reads('Preview + Program');
    await wait(SETTLED_MS);
    await desk.evaluate(`{
      window.longTasks = [];
      new PerformanceObserver((list) => longTasks.push(...list.getEntries().map((it) => it.duration))).observe({ type: 'longtask' });
    }`);
    const takeSnapshot = async (name: string) => {
      await desk.press('Snapshot');
      await desk.fill('Snapshot name', name);
      await desk.press('Save global snapshot');
    };
    await stoodStill('The first snapshot', 'Song 1 saved across all tabs', () => takeSnapshot('Song 1'));
    for (let song = 2; song < SNAPSHOTS; song++) {
      await takeSnapshot(`Song ${song}`);
      await desk.reads(`Song ${song} saved across all tabs`);
    }
    await stoodStill('The last one', `Song ${SNAPSHOTS} saved across all tabs`, () =>
      takeSnapshot(`Song ${SNAPSHOTS}`),
    );
    await stoodStill('Saving', 'Project saved to your chosen file', async () => {
      await desktop.pressKeys('ctrl+s');
      await desk.fill('File name', file);
      await desk.key('Enter');
    });
    print(
      'The file, MB',
      statSync(file).size / 1e6,
      `${SNAPSHOTS} snapshots, ${SONGS} songs, a LUT of ${POINTS} points`,
    );
    await stoodStill('Recalling', 'Song 1 recalled across all tabs', () => desk.press('Song 1'));
    await stoodStill('Opening', 'Sunday opened', async () => {
      desktop.launch(file);
      await desk.press('Don’t Save');
    });
    await stoodStill('Recalling after that', 'Song 2 recalled across all tabs', () => desk.press('Song 2'));
  } finally {
    await desktop.close();
    rmSync(folder, { recursive: true, force: true });
  }
}
