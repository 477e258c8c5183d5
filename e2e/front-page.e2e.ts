/*
 * Loads the public front page in a phone's browser, from a service that is opened anew for each
 * test. One test walks the page and fetches the local addresses it names; the other puts release
 * records into the service's data folder and reads what the page makes of them. The records have
 * to be written before the page is loaded.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';
import { desktopDownloads, releaseFeedPath } from '../app/shared/desktop-downloads.ts';
import { closedReach, openService } from '../helpers/service/testing/service.ts';
import { openPhone } from './peers/phone.ts';

const { windows, mac } = desktopDownloads;

/**
 * Call it inside a running test, since it registers the phone's closing with that test. The built
 * pages must already be in build/ui.
 */
async function visit() {
  const service = await openService({ ui: fileURLToPath(new URL('../build/ui', import.meta.url)), reach: closedReach });
  const { page, close } = await openPhone();
  onTestFinished(close);
  return { page, data: service.data, origin: `http://127.0.0.1:${service.port()}` };
}

test('a stranger with a phone takes the tour, and finds a page behind every link', async () => {
  const { page, origin } = await visit();
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.goto(origin);
  await page.getByText('Windows details temporarily unavailable').waitFor();

  await page.getByRole('tab', { name: 'Present' }).focus();
  // From Present at 1 the walk is 5, 1, 2, 3. Without the wrap to the last tab it would end at 4.
  for (const key of ['ArrowLeft', 'ArrowRight', 'ArrowRight', 'ArrowRight']) await page.keyboard.press(key);
  await page.getByRole('tabpanel', { name: 'Mix' }).getByText('03 / 05').waitFor();
  expect(await page.locator(':focus').textContent()).toBe('Mix');
  expect(await page.evaluate(() => document.getAnimations().length)).toBe(0);

  const addresses = () =>
    page.$$eval('a:not([download]), img', (all) =>
      all.map((one) => one.getAttribute('href') ?? one.getAttribute('src') ?? ''),
    );
  // Gathered before the button leads away, as the anchors can be counted on this page alone.
  const found = await addresses();
  for (const anchor of found.filter((address) => address.startsWith('#')))
    expect(await page.locator(anchor).count()).toBe(1);
  await page.getByRole('button', { name: 'Create an account' }).tap();
  await page.waitForURL(/auth=create/);

  await page.goto(`${origin}/legal`);
  const paths = new Set([...found, ...(await addresses())].filter((address) => address.startsWith('/')));
  for (const path of paths) expect((await fetch(origin + path)).status, path).toBe(200);
});

test('a published release is shown with its checksum; one that names another file is not', async () => {
  const { page, origin, data } = await visit();
  const sha256 = 'ab'.repeat(32);
  // Both feeds get this record with the Windows address, so for the Mac it names the wrong file
  // and must be refused.
  const record = {
    version: '1.0.0-beta.67',
    size: 150 * 2 ** 20,
    sha256,
    url: windows.url,
    publishedAt: '2026-03-01T03:00:00Z',
  };
  for (const installer of [windows, mac]) {
    const file = join(data, 'releases', releaseFeedPath(installer));
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, JSON.stringify(record));
  }

  await page.goto(origin);
  await page.getByText('Windows 1.0.0-beta.67').waitFor();
  await page.getByRole('link', { name: 'download help' }).tap();
  await page.locator('#mac-release').getByText('Release details could not be loaded').waitFor();
  await page.getByText('SHA-256 checksum').tap();
  // The size is 157,286,400 bytes, shown as 150.0 MiB. Three in the morning UTC on March 1 is
  // still February 28 where clocks are more than three hours behind.
  expect(await page.locator('#windows-release').textContent()).toMatch(
    /Unsigned preview.*Feb 28, 2026.*150\.0 MiB.*Send Program/,
  );

  const checksumFile = await page.getByRole('link', { name: 'Checksum file' }).getAttribute('href');
  expect(await (await fetch(origin + checksumFile)).text()).toBe(
    `${sha256}  Corvellan-Halvane-Desktop-Windows-x64-Setup.exe\n`,
  );
  // A refused record must not give out a checksum either.
  expect((await fetch(`${origin}${mac.url}.sha256`)).status).toBe(404);
});
