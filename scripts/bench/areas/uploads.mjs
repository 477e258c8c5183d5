import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, openAsBlob, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { print } from '../measure.mjs';

const MEGABYTES = 500;
const program = fileURLToPath(new URL('../../../build/runtime/service/service.js', import.meta.url));

export async function measure() {
  const folder = mkdtempSync(join(tmpdir(), 'corvellan-bench-'));
  const service = spawn(process.execPath, [program], {
    env: { ...process.env, PORT: '0', CORVELLAN_DATA: folder },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  try {
    const origin = /http:\S+/.exec(String(await once(service.stdout, 'data')))?.[0];
    const account = { action: 'create', name: 'Bench', email: 'bench@church.test', password: 'Hymn#2026' };
    const signedIn = await fetch(`${origin}/api/accounts`, { method: 'POST', body: JSON.stringify(account) });
    const cookie = signedIn.headers.getSetCookie().at(-1)?.split(';')[0] ?? '';

    const film = join(folder, 'film.mp4');
    writeFileSync(film, '');
    truncateSync(film, MEGABYTES * 2 ** 20);
    const body = new FormData();
    body.set('file', await openAsBlob(film), 'film.mp4');
    // Forgets the peak of the password's hashing.
    writeFileSync(`/proc/${service.pid}/clear_refs`, '5');
    const began = performance.now();
    const answer = await fetch(`${origin}/api/user-assets`, { method: 'POST', body, headers: { cookie } });
    if (!answer.ok) throw new Error(await answer.text());
    const peak = /VmHWM:\s*(\d+)/.exec(readFileSync(`/proc/${service.pid}/status`, 'utf8'))?.[1];
    print(`Upload of ${MEGABYTES} MB: seconds`, (performance.now() - began) / 1000, '');
    print(`Upload of ${MEGABYTES} MB: the service's memory, MB`, Number(peak) / 1024, 'below 200');
  } finally {
    service.kill();
    rmSync(folder, { recursive: true, force: true });
  }
}
