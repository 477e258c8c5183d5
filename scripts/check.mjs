// `npm run check`: format, lint and types, without building or testing.
import { spawnSync } from 'node:child_process';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));
const checks = [
  ['@biomejs/biome/bin/biome', 'check', '.'],
  ['typescript/bin/tsc', '--noEmit'],
  // The pure floors, without the types of a browser or of Node.
  ['typescript/bin/tsc', '-p', 'tsconfig.pure.json'],
];
const failed = checks.filter(
  ([tool, ...rest]) =>
    spawnSync(process.execPath, [`node_modules/${tool}`, ...rest], { cwd: root, stdio: 'inherit' }).status !== 0,
);
process.exitCode = failed.length > 0 ? 1 : 0;
