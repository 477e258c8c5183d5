// `npm run check`: format, lint, types and the order of the areas, without building or testing.
import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { breaches } from './area-order.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const checks = [
  ['@biomejs/biome/bin/biome', 'check', '.'],
  ['typescript/bin/tsc', '--noEmit'],
  // The pure floors, without the types of a browser or of Node.
  ['typescript/bin/tsc', '-p', 'tsconfig.pure.json'],
  // The audio thread has globals of its own, and no page.
  ['typescript/bin/tsc', '-p', 'tsconfig.audio.json'],
];
const failed = checks.filter(
  ([tool, ...rest]) =>
    spawnSync(process.execPath, [`node_modules/${tool}`, ...rest], { cwd: root, stdio: 'inherit' }).status !== 0,
);
const breached = breaches();
for (const sentence of breached) console.error(sentence);
process.exitCode = failed.length + breached.length > 0 ? 1 : 0;
