import { execFile } from 'node:child_process';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { chromium, type Page } from 'playwright-core';
import { findChromium } from '../../scripts/find-chromium.mjs';
import type { Desktop } from '../desktop.ts';
import { until } from '../patience.ts';

/** A browser of a phone's size, whose owner has tapped through the warning about the certificate. */
export async function openPhone(
  executablePath = findChromium(),
): Promise<{ readonly page: Page; close(): Promise<void> }> {
  const args = ['--no-sandbox', '--disable-gpu', '--disable-background-networking'];
  const browser = await chromium.launch({ executablePath, args });
  const phone = { viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true, ignoreHTTPSErrors: true };
  return { page: await browser.newPage(phone), close: () => browser.close() };
}

/** The link of the QR code on the desk's screen. Whatever network this computer is in, it is followed on loopback. */
export async function scanScreen({ screens, folder }: Desktop): Promise<URL> {
  const picture = join(folder, 'scanned.png');
  const code = await until('a QR code on the screen', async () => {
    await screens.photograph(0, picture);
    const read = promisify(execFile)('zbarimg', [
      '--raw',
      '--nodbus',
      '--quiet',
      '-Sdisable',
      '-Sqrcode.enable',
      picture,
    ]);
    return (await read.catch(() => undefined))?.stdout.trim();
  });
  return Object.assign(new URL(code), { hostname: '127.0.0.1' });
}

/** The volunteer's whole road. It leaves the dialog open. */
export async function pairPhone(desktop: Desktop, phone: Page, name: string): Promise<URL> {
  await desktop.console.press('Remote');
  await desktop.console.press('Enable Remote');
  const link = await scanScreen(desktop);
  await phone.goto(link.href);
  await phone.getByLabel('Your name').fill(name);
  await phone.getByRole('button', { name: 'Request control' }).tap();
  await phone.getByText('Waiting for approval').waitFor();
  await desktop.console.press('Approve phone');
  await phone.getByRole('tab', { name: 'Live' }).waitFor();
  return link;
}
