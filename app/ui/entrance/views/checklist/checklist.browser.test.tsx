/*
 * Walks through the checklist as a person would: sets one result, closes and reopens the dialog,
 * exports, and reads the exported JSON back.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { drawConsole, tabOf } from '../../../testing/draw-console.tsx';
import { entrance } from '../../index.ts';

const press = (name: string) => page.getByRole('button', { name }).click();

test('a result outlives the dialog, and is exported under its section and position', async () => {
  // The spy still calls the real function; it is here to keep the Blob, from which the file's
  // content is read below.
  const saved = vi.spyOn(URL, 'createObjectURL');
  // Keeps the export from starting a real download when it clicks its link.
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  drawConsole([tabOf('live', 'Live'), entrance]);

  await press('Feature status / test checklist');
  await expect.element(page.getByLabelText(/uDMX/)).toBeVisible();
  // Only the section with the status Incomplete starts open, so Audio has to be opened by a click
  // first.
  expect(document.querySelectorAll('[role="dialog"] details[open]')).toHaveLength(1);
  await page.getByText('Audio — Partial').click();
  await page.getByLabelText(/^Test result: Add a built-in effect/).selectOptions('blocked');
  await press('Close checklist');
  await press('Feature status / test checklist');
  await press('Export my test results');

  const [blob] = saved.mock.lastCall ?? [];
  const file = blob instanceof Blob && JSON.parse(await blob.text());
  expect(file).toMatchObject({ version: 1, applicationVerifiedHardware: false });
  // The chosen check is third under Audio, hence index 2. Untouched checks leave no entry, so the
  // whole record can be compared.
  expect(file.results).toEqual({ 'Audio:2': 'blocked' });
});
