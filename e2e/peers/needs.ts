import { spawnSync } from 'node:child_process';
import type { TestContext } from 'vitest';

const lacks = {
  root: () => process.getuid?.() !== 0,
  'a network namespace': () => spawnSync('unshare', ['-rn', 'true']).status !== 0,
  'a mount namespace': () => spawnSync('unshare', ['-rm', 'true']).status !== 0,
};

/** Skips a test whose peer can't run on this computer, and says why. A build machine has to run them all. */
export function needs(test: Pick<TestContext, 'skip'>, ...wants: readonly (keyof typeof lacks)[]): void {
  const want = wants.find((one) => lacks[one]());
  if (!want) return;
  const reason = `Its peer needs ${want}`;
  if (process.env.CI) throw new Error(reason);
  test.skip(reason);
}
