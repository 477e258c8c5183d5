import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { STORE_NAME } from '../../app/ui/shell/engine/storage.ts';
import { Desktop, operator } from '../desktop.ts';
import { everyRecord } from './every-record.ts';

const releases = fileURLToPath(new URL('../../app/ui/testing/releases', import.meta.url));
const { version } = JSON.parse(readFileSync(new URL('../../package.json', import.meta.url), 'utf8'));

/** What only this computer knows what to do with, and what goes out at once anew. */
const OWN = /accounts|session|pairing|relay|connections-v1|program-state/;

/** Keeps what this release stores, and a project that it saves, for the test that opens them with every later one. */
export async function keepRecords(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'corvellan-records-'));
  const desktop = await Desktop.open(folder);
  // Its layers show cameras.
  writeFileSync(join(desktop.data, 'permissions.json'), '{"midi":true,"media:audio":true,"media:video":true}');
  // Over one that is there, it would ask first.
  rmSync(join(releases, `${version}.corvellan-project`), { force: true });
  try {
    await desktop.start();
    const { console } = desktop;
    await desktop.keep(everyRecord(operator.email));
    await desktop.createAccount();
    await desktop.pressKeys('ctrl+s');
    await console.fill('File name', join(releases, version));
    await console.key('Enter');
    await console.reads('Project saved to your chosen file');
    const values = await console.evaluate<Record<string, unknown>>(`new Promise((resolve) => {
      indexedDB.open('${STORE_NAME}').onsuccess = ({ target: { result: database } }) => {
        const values = {};
        const reading = database.transaction('values').objectStore('values').openCursor();
        reading.onsuccess = ({ target: { result: cursor } }) => {
          if (!cursor) return resolve(values);
          values[cursor.key] = cursor.value;
          cursor.continue();
        };
      };
    })`);
    const kept = Object.fromEntries(Object.entries(values).filter(([key]) => !OWN.test(key)));
    writeFileSync(join(releases, `${version}.corvellan-store`), JSON.stringify(kept));
  } finally {
    await desktop.close();
    rmSync(folder, { recursive: true, force: true });
  }
}
