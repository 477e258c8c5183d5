// `npm run try -- NAME`: a separate copy of the program to look at and play with, on a desktop of its own. What it keeps
// stays for the next time. `npm run try -- --pictures` takes the README's pictures anew instead, and `--records` keeps
// what this release stores, for the test that opens it with every later one.
import { fileURLToPath } from 'node:url';
import { buildChanges } from './build-changes.mjs';
import { prepare } from './setup.mjs';

const [name = 'try'] = process.argv.slice(2);
/** In place of a copy to play with: a module of `e2e/`, and what it does. */
const errands = new Map([
  ['--pictures', ['separate-copy.ts', 'renewPictures']],
  ['--records', ['ready-sunday/keep-records.ts', 'keepRecords']],
]);
const [file, errand = ''] = errands.get(name) ?? ['separate-copy.ts', 'openSeparateCopy'];
if (!errands.has(name) && !/^\w[\w-]*$/.test(name)) {
  console.error('Please name the copy in letters, digits and hyphens: npm run try -- easter');
  process.exit(1);
}

await prepare({ for: 'try' });
await buildChanges();
const { runnerImport } = await import('vite');
const { module } = await runnerImport(fileURLToPath(new URL(`../e2e/${file}`, import.meta.url)));
await module[errand](name);
