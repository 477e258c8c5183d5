// A phone at the real program: from a tap to changed words on the projector, and what its page weighs.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { gzipSync } from 'node:zlib';
import { PLAYLIST_KEY } from '../../../app/ui/queue/model/stored-playlists.ts';
import { Desktop } from '../../../e2e/desktop.ts';
import { longerService } from '../../../e2e/longer-service.ts';
import { openPhone, pairPhone } from '../../../e2e/peers/phone.ts';
import { print } from '../measure.mjs';

const TAPS = 20;

export async function measure(): Promise<void> {
  const desktop = await Desktop.open(mkdtempSync(join(tmpdir(), 'corvellan-bench-')));
  const { page: phone, close } = await openPhone();
  const tap = (name: string | RegExp) => phone.getByRole('button', { name, exact: true }).tap();
  try {
    await desktop.start();
    await desktop.keep({ [PLAYLIST_KEY]: [longerService] });
    await desktop.createAccount();
    await desktop.sendProgram();
    await desktop.choose('Amazing Grace');
    await desktop.take();
    const files: Promise<Buffer>[] = [];
    phone.on('response', (response) => response.request().method() === 'GET' && files.push(response.body()));
    await pairPhone(desktop, phone, 'Bench');
    const bytes = (await Promise.all(files)).reduce((sum, file) => sum + gzipSync(file).length, 0);

    await phone.evaluate("addEventListener('click', () => (window.tappedAt = Date.now()), true)");
    const { projector } = desktop;
    const times: number[] = [];
    for (let count = 0; count < TAPS; count += 1) {
      // A thumb doesn't keep time with the poll.
      await wait(Math.random() * 500);
      await tap(count % 2 === 0 ? 'LINES +' : 'LINES −');
      await projector.reads(count % 2 === 0 ? 'taught my heart to fear' : 'how sweet the sound');
      times.push(Date.now() - (await phone.evaluate<number>('tappedAt')));
    }
    print(
      'a tap on the phone to changed Program, median (s)',
      (times.sort((a, b) => a - b)[TAPS / 2] ?? 0) / 1000,
      'at most 1',
    );
    print('the phone page, compressed (kB)', bytes / 1000, 'at most 300');
  } finally {
    await close();
    await desktop.close();
    rmSync(desktop.folder, { recursive: true, force: true });
  }
}
