// `npm run try -- NAME`: a separate copy of the program to look at and play with, on a desktop of its own. What it keeps
// stays for the next time. `npm run try -- --pictures` takes the README's pictures anew instead.
import { fileURLToPath } from 'node:url';
import { buildChanges } from './build-changes.mjs';
import { prepare } from './setup.mjs';

const [name = 'try'] = process.argv.slice(2);
const isForPictures = name === '--pictures';
if (!isForPictures && !/^\w[\w-]*$/.test(name)) {
  console.error('Please name the copy in letters, digits and hyphens: npm run try -- easter');
  process.exit(1);
}

await prepare({ for: 'try' });
await buildChanges();
const { runnerImport } = await import('vite');
const { module } = await runnerImport(fileURLToPath(new URL('../e2e/separate-copy.ts', import.meta.url)));
await (isForPictures ? module.renewPictures() : module.openSeparateCopy(name));
