// `npm run restore -- <manifest part> <new folder>`: reads an encrypted backup back into a data folder.
import { resolve } from 'node:path';
import { createInterface } from 'node:readline/promises';
import { Writable } from 'node:stream';
import { fileURLToPath } from 'node:url';
import { enterFolder } from './folder-use.mjs';
import { prepare } from './setup.mjs';

// npm runs this in the project's folder, wherever it was typed.
const [manifest, folder] = process.argv.slice(2).map((path) => resolve(process.env.INIT_CWD ?? '.', path));
if (!manifest || !folder) {
  console.error('Please name both: npm run restore -- <backup id>-manifest.qvbackup <new folder>');
  process.exit(1);
}

// Serving needs no system packages, so this checks just Node and the npm packages.
await prepare({ for: 'serve' });
(await enterFolder()).letOthersIn();
/**
 * Loaded late because `prepare` may have installed it a moment ago; a static import would fail
 * before that. It also runs the TypeScript module below without a build.
 */
const { runnerImport } = await import('vite');
const { module } = await runnerImport(fileURLToPath(new URL('../helpers/service/owner/restore.ts', import.meta.url)));

process.stdout.write('Backup passphrase: ');
/**
 * Readline echoes what is typed to its output, so this one drops all text and the passphrase stays
 * off the screen.
 */
const unseen = new Writable({ write: (_text, _encoding, done) => done() });
const lines = createInterface({ input: process.stdin, output: unseen, terminal: process.stdin.isTTY });
/**
 * Takes a single line. Input that ends without one leaves the passphrase empty.
 */
const { value: passphrase = '' } = await lines[Symbol.asyncIterator]().next();
lines.close();
// The echo of Enter was dropped too, so this ends the prompt's line.
console.log();

try {
  const files = module.restoreBackup(manifest, folder, passphrase);
  console.log(`Restored the accounts and ${files} stored files. The first start brings back playlists, songs, library, mixer and lights: CORVELLAN_DATA="${folder}" npm start
A backup holds no snapshots, song audio, recordings or media files of this computer, and no routes of the lights: add
those anew in Lighting Control, under MIDI / Connections.`);
} catch (problem) {
  console.error(`Nothing was restored. ${problem instanceof Error ? problem.message : problem}`);
  process.exitCode = 1;
}
