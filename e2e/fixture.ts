import { mkdtempSync, readFileSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll } from 'vitest';
import { Desktop } from './desktop.ts';
import { until } from './patience.ts';

type Options = {
  readonly screens?: Parameters<typeof Desktop.open>[1];
  /** Starts the program and brings it to where the first test begins. Otherwise: into a new account. */
  readonly prepare?: (desktop: Desktop) => Promise<void>;
};

export async function startWithAccount(desktop: Desktop): Promise<void> {
  await desktop.start();
  await desktop.createAccount();
}

/** One desktop for all tests of a file. A failure leaves the program's log and pictures of the screens, nothing else. */
export async function desktopForTests({ screens, prepare = startWithAccount }: Options = {}): Promise<Desktop> {
  const desktop = await Desktop.open(mkdtempSync(join(tmpdir(), 'e2e-')), screens);
  const keepEvidence = (name: string) => {
    console.log(readFileSync(desktop.log, 'utf8'));
    return desktop.photograph(`failed-${name.replaceAll(/\W+/g, '-')}`);
  };

  beforeAll(async () => {
    try {
      await prepare(desktop);
    } catch (problem) {
      await keepEvidence('start');
      throw problem;
    }
  });
  afterEach(async ({ task }) => {
    if (task.result?.state === 'fail') await keepEvidence(task.name);
  });
  afterAll(async () => {
    await desktop.close();
    // A browser that was just ended may still write a last file, and the removal's own retries leave that in place.
    const remove = () => rm(desktop.folder, { recursive: true, force: true });
    await until('the desktop’s folder to be removed', () =>
      remove().then(
        () => true,
        () => false,
      ),
    );
  });
  return desktop;
}
