/*
 * Starts the built program as a process of its own in its audit mode, and judges it by exit code,
 * error output and the files that it leaves. Two runs go side by side, one from the whole build
 * and one from a copy with files left out. They share a virtual screen, a temporary folder and a
 * small HTTP service, which holds the port that both are given as `PORT` and notes each request.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { afterAll, test } from 'vitest';
import { freePort } from '../app/keeper/free-port.ts';
import { processesOf, signalAll } from './processes.ts';
import { VirtualDesktop } from './virtual-desktop.ts';

const root = fileURLToPath(new URL('..', import.meta.url));
const folder = mkdtempSync(join(tmpdir(), 'e2e-'));
const screens = await VirtualDesktop.open(folder, [{ width: 1600, height: 1000 }]);

/**
 * Each program is spawned detached, so its pid is also the id of a process group of its own.
 */
const groups = new Set<number>();

/** What the operator's own service was asked meanwhile. */
const asked: unknown[] = [];
const servicePort = await freePort();
const service = createServer((request, response) => {
  asked.push(request.url);
  response.end('{}');
}).listen(servicePort, '127.0.0.1');

afterAll(async () => {
  // These are the names that the tests give to `checkItself`; a new run needs its name here too.
  // The processes end before their screen and folder are taken away.
  for (const name of ['sound', 'damaged'])
    signalAll(processesOf(join(folder, name, 'isolated-profile'), groups), 'SIGKILL');
  service.close();
  await screens.close();
  rmSync(folder, { recursive: true, force: true });
});

async function checkItself(build: string, name: string, more: NodeJS.ProcessEnv = {}) {
  const audit = join(folder, name);
  // Own ports for each run, since both run at once. `PORT` is the taken one on purpose.
  const [encoder, lighting] = await Promise.all([freePort(), freePort()]);
  const ports = {
    PORT: `${servicePort}`,
    CORVELLAN_ENCODER_PORT: `${encoder}`,
    CORVELLAN_LIGHTING_PORT: `${lighting}`,
  };
  // `more` comes after the ports and may override them. `TMPDIR` puts temporary files into the
  // folder that is removed at the end.
  const program = spawn(process.execPath, [join(build, 'keeper.js')], {
    env: { ...screens.env, ...ports, ...more, TMPDIR: folder, CORVELLAN_DESKTOP_AUDIT: audit },
    detached: true,
    stdio: ['ignore', 'ignore', 'pipe'],
  });
  if (program.pid !== undefined) groups.add(program.pid);
  let said = '';
  program.stderr.on('data', (text) => {
    said += text;
  });
  // 'close' comes after the error output has ended, while 'exit' may come before its last words,
  // so `said` is complete here.
  const [code] = await once(program, 'close');
  return { code, said, report: join(audit, 'desktop-audit.json'), picture: join(audit, 'desktop-offline.png') };
}

const featureScript = `{
  const note = { beat: 0.25 };
  addEventListener('keydown', (press) => {
    press.preventDefault();
    note.beat = press.key === 'z' ? 0.28 : 0.25;
  });
  window.corvellanAudit = { engine: { song: { clips: [{ notes: [note] }] } }, close() {} };
  fetch('/api/settings').then(async (answer) => ({ status: answer.status, ...(await answer.json()) }));
}`;

// Concurrent tests take `expect` from their own context, so that Vitest assigns each check to the
// right test.
test.concurrent('a sound copy checks itself, and leaves the service on its port alone', async ({ expect }) => {
  const script = join(folder, 'features.js');
  writeFileSync(script, featureScript);
  const { code, said, report, picture } = await checkItself(join(root, 'build'), 'sound', {
    CORVELLAN_DESKTOP_FEATURE_AUDIT: script,
  });
  expect(code, said).toBe(0);
  const found = JSON.parse(readFileSync(report, 'utf8'));
  expect(found).toMatchObject({
    bodyText: expect.stringContaining('Offline motion backgrounds'),
    galleryCards: found.catalogCount,
    desktopBridge: true,
    serviceWorkerController: false,
    studioDynamics: { processed: true },
    songAudio: { decodedPackFiles: 12 },
    songFeatures: {
      status: 503,
      error: 'Offline audit: online services unavailable',
      nativeMenuUndo: true,
      nativeMenuRedo: true,
    },
    rendererHelpers: { encoder: true, lighting: true },
    errors: [],
    audioPriorityProtected: true,
  });
  expect(found.videoAfter).toBeGreaterThanOrEqual(2);
  // Bytes 1 to 3 of a PNG file spell its name; byte 0 is no letter.
  expect(readFileSync(picture).toString('latin1', 1, 4)).toBe('PNG');
  expect(asked).toEqual([]);
});

test.concurrent('a copy that lacks a starter sound ends with 1 and no report', async ({ expect }) => {
  const build = join(folder, 'installed', 'build');
  // Without shaker.wav the sounds are incomplete. A folder that the filter refuses is skipped with
  // all that is in it.
  const filter = (path: string) => !/shaker\.wav$|shared-luts|background-packs|\.map$/.test(path);
  cpSync(join(root, 'build'), build, { recursive: true, filter });
  // Node looks for packages and for package.json upwards from the program, so both must lie beside
  // the copied build. The copying goes first, as it makes the folder for the links.
  for (const name of ['node_modules', 'package.json']) symlinkSync(join(root, name), join(build, '..', name));
  const { code, said, report } = await checkItself(build, 'damaged');
  expect([code, existsSync(report)]).toEqual([1, false]);
  expect(said).toContain('Missing song pack');
});
