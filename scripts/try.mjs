// `npm run try`: a Sunday that is ready to play with, in the program's own windows, apart from the person's own work.
// `npm run try -- NAME`: the same on a desktop that nobody sees, with a sound desk, a streaming server and lights beside it,
// to take pictures of. Both keep what is done with them. `npm run try -- --pictures` takes the README's pictures anew, and
// `--records` keeps what this release stores, for the test that opens it with every later one.
import { fileURLToPath } from 'node:url';
import { buildChanges } from './build-changes.mjs';
import { hasScreen } from './find-chromium.mjs';
import { prepare } from './setup.mjs';

/** In place of a copy to play with: a module of `e2e/`, and what it does. */
const errands = new Map([
  ['--pictures', ['separate-copy.ts', 'renewPictures']],
  ['--records', ['ready-sunday/keep-records.ts', 'keepRecords']],
]);

/** @param {string} file in `e2e/` @returns {Promise<any>} */
async function load(file) {
  const { runnerImport } = await import('vite');
  return (await runnerImport(fileURLToPath(new URL(`../e2e/${file}`, import.meta.url)))).module;
}

async function openOnOwnScreen() {
  await prepare({ for: 'start' });
  await buildChanges();
  const { openSundayFolder, howToSignIn } = await load('ready-sunday/own-folder.ts');
  process.env.CORVELLAN_DATA = await openSundayFolder();
  console.log(`${howToSignIn}. Closing the program ends it; the next "npm run try" goes on from there.`);
  await import('./start.mjs');
}

/** @param {string} name */
async function openUnseen(name) {
  const [file = '', errand = ''] = errands.get(name) ?? ['separate-copy.ts', 'openSeparateCopy'];
  if (!errands.has(name) && !/^\w[\w-]*$/.test(name)) {
    console.error('Please name the copy in letters, digits and hyphens: npm run try -- easter');
    process.exit(1);
  }
  await prepare({ for: 'try' });
  await buildChanges();
  await (await load(file))[errand](name);
}

const [name] = process.argv.slice(2);
if (name) await openUnseen(name);
else if (hasScreen) await openOnOwnScreen();
else {
  console.error('There is no screen here. "npm run try -- NAME" opens one that nobody sees, and takes pictures of it.');
  process.exitCode = 1;
}
