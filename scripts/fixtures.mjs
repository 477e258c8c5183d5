// `npm run fixtures`: fetches the Open Fixture Library for the included catalog. With a file name it takes that ZIP.
import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { enterFolder } from './folder-use.mjs';
import { prepare } from './setup.mjs';

await prepare({ for: 'serve' });
(await enterFolder()).letOthersIn();
const { runnerImport } = await import('vite');
const { libraryFolder } = await import('./fixtures/install.mjs');
const { module } = await runnerImport(fileURLToPath(new URL('fixtures/fetch-library.ts', import.meta.url)));

const [file] = process.argv.slice(2);
// npm runs its scripts in the project's folder, and tells where the command was typed.
const source = file ? resolve(process.env.INIT_CWD ?? '', file) : new URL(module.libraryZipAddress);
try {
  console.log(`Reading ${source} ...`);
  const count = await module.fetchLibrary(source, libraryFolder);
  console.log(`${count} fixture files are kept. The next start builds them into the catalog.`);
} catch (problem) {
  console.error(`The catalog stays as it was: ${problem instanceof Error ? problem.message : problem}`);
  process.exit(1);
}
