// `npm run bench -- WORD`: builds, and prints how fast one area is; without a word, all of them. An area is a file of
// `bench/areas/` that exports `measure`. Blocks nothing: rates depend on what else runs.
import { readdirSync } from 'node:fs';
import { parse } from 'node:path';
import { fileURLToPath } from 'node:url';
import { buildChanges } from './build-changes.mjs';
import { prepare } from './setup.mjs';

const folder = new URL('bench/areas/', import.meta.url);
const areas = readdirSync(folder).map((file) => parse(file));
const words = process.argv.slice(2);
if (!words.every((word) => areas.some(({ name }) => name === word))) {
  console.error(`Please name one of these: ${areas.map(({ name }) => name).join(', ')}`);
  process.exit(1);
}

await prepare({ for: 'test' });
await buildChanges();
const { runnerImport } = await import('vite');
for (const { name, base, ext } of areas) {
  if (words.length > 0 && !words.includes(name)) continue;
  console.log(`\n== ${name}`);
  const file = new URL(base, folder);
  const { measure } = ext === '.ts' ? (await runnerImport(fileURLToPath(file))).module : await import(file.href);
  await measure();
}
