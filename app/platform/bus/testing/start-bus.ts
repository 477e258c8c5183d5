import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { onTestFinished } from 'vitest';

/** A message bus of the test's own. Its socket goes with the test: left alone, it stays in the system's temporary folder. */
export async function startBus(env = process.env) {
  const folder = mkdtempSync(join(tmpdir(), 'bus-'));
  const place = `--address=unix:path=${folder}/bus`;
  const daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address=1', place], { env });
  onTestFinished(() => {
    daemon.kill();
    rmSync(folder, { recursive: true });
  });
  const [address = '']: string[] = await once(createInterface(daemon.stdout), 'line');
  return { daemon, address };
}
