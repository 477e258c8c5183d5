import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { until } from '../patience.ts';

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
  return {
    path,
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
