import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { until } from '../patience.ts';
import type { Command } from './network.ts';

const FRAME_BYTES = 518;

/** A pseudo-terminal in the place of a USB DMX interface of the Pro protocol. It takes no break, so no Open DMX. */
export async function openUsbWidget() {
  const folder = mkdtempSync(join(tmpdir(), 'peer-widget-'));
  const path = join(folder, 'ttyUSB0');
  // It ends with its input, so with the test at the latest.
  const socat = spawn('socat', [`pty,raw,echo=0,link=${path}`, '-'], { stdio: ['pipe', 'pipe', 'ignore'] });
  const ended = once(socat, 'exit');
  const pieces: Buffer[] = [];
  socat.stdout.on('data', (piece) => pieces.push(piece));
  await until('the pseudo-terminal', async () => existsSync(path));
  const entry = ['P: /widget', 'N: ttyUSB0', `E: DEVNAME=${path}`, 'E: ID_VENDOR_ID=0403', 'E: ID_MODEL_ID=6001'];
  const lister = join(folder, 'udevadm');
  writeFileSync(lister, `#!/bin/sh\necho '${entry.join('\n')}'\n`, { mode: 0o755 });
  return {
    path,
    /** The command line under which that program's `udevadm` lists it as a USB device. Needs root. */
    plugInto(command: Command): Command {
      const script = 'mount --bind "$0" "$(command -v udevadm)" && exec "$@"';
      return ['unshare', '--mount', 'sh', '-c', script, lister, ...command];
    },
    /** Whole frames as they came over the cable, oldest first. */
    frames(): Buffer[] {
      const heard = Buffer.concat(pieces);
      const length = Math.floor(heard.length / FRAME_BYTES);
      return Array.from({ length }, (_, index) => heard.subarray(index * FRAME_BYTES, (index + 1) * FRAME_BYTES));
    },
    /** Pulls the cable. */
    async close(): Promise<void> {
      socat.kill('SIGKILL');
      await ended;
      rmSync(folder, { recursive: true, force: true });
    },
  };
}
