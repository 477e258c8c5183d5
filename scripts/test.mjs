// `npm test`: sets up, builds, checks and proves the program. The last line reads "N passed, N failed".
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { enterFolder } from './folder-use.mjs';
import { prepare } from './setup.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const report = `${root}build/test-report.json`;

await prepare({ for: 'test' });
const { isFirst, letOthersIn } = await enterFolder();
if (!isFirst) {
  console.error('The program runs from this folder, and would lose its files. Close it first.');
  process.exit(1);
}

/** Whatever tests, browsers and tools forget there goes with it. A short name: sockets lie deep in it. */
const temporary = mkdtempSync(join(tmpdir(), 'test-'));
// Elsewhere, those who run from this folder meet at a file in the system's own one.
const env = process.platform === 'linux' ? { ...process.env, TMPDIR: temporary } : process.env;
process.on('exit', () => rmSync(temporary, { recursive: true, force: true, maxRetries: 3 }));
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit(1));

/** @param {string} title @param {string[]} command */
async function step(title, command) {
  console.log(`\n== ${title}`);
  const started = Date.now();
  // Programs that tests start ask this process whether the build stands.
  const [status] = await once(spawn(process.execPath, command, { cwd: root, env, stdio: 'inherit' }), 'exit');
  console.log(`${title}: ${status === 0 ? 'done' : 'FAILED'} in ${((Date.now() - started) / 1000).toFixed(1)} s`);
  return status === 0;
}

mkdirSync(`${root}build`, { recursive: true });
rmSync(report, { force: true });
const isBuilt = await step('Build', ['scripts/build.mjs']);
letOthersIn();
const failedSteps = [isBuilt, await step('Format, lint and types', ['scripts/check.mjs'])].filter(
  (isDone) => !isDone,
).length;
const testsAreDone = await step('Tests', [
  'node_modules/vitest/vitest.mjs',
  'run',
  '--reporter=default',
  '--reporter=json',
  `--outputFile=${report}`,
]);

const { passed, failed: failedTests, skipped } = results();
// A run also fails outside its tests: in a file's set-up, by an unhandled error, or without having run any.
const failed = failedSteps + Math.max(failedTests, testsAreDone && passed > 0 ? 0 : 1);
process.exitCode = failed === 0 ? 0 : 1;
console.log(`\n${passed} passed, ${failed} failed${skipped > 0 ? `, ${skipped} skipped` : ''}`);

function results() {
  try {
    const { numPassedTests, numFailedTests, numPendingTests } = JSON.parse(readFileSync(report, 'utf8'));
    return { passed: numPassedTests, failed: numFailedTests, skipped: numPendingTests };
  } catch {
    return { passed: 0, failed: 0, skipped: 0 };
  }
}
