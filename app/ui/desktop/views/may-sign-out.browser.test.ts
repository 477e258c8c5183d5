/*
 * Checks that signing out passes at once when nothing runs, and otherwise waits for the operator's
 * yes or no.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { programWindowLink } from '../../outputs/model/links.ts';
import { openTestShell } from '../../testing/shell.ts';
import { maySignOut } from './may-sign-out.ts';

const question = page.getByRole('alertdialog', { name: 'Sign out during the service?' });
const { state } = openTestShell().shell;

test('signing out asks first while a stream or a screen would suffer, and not before a service', async () => {
  // Had a dialog opened here, this would wait for an answer that nobody gives.
  expect(await maySignOut(state)).toBe(true);

  const onAir = { ...state, streaming: { ...state.streaming, live: true }, mixer: { ...state.mixer, running: true } };
  // Kept as a promise, because the dialog has to be answered before it resolves.
  const streaming = maySignOut(onAir);
  await expect.element(question).toHaveAccessibleDescription('This ends the stream and the mixer’s sound.');
  await page.getByText('Cancel').click();
  expect(await streaming).toBe(false);

  // Holding this lock makes an output count as open until the callback is done, with nothing
  // running in the state.
  await navigator.locks.request(programWindowLink(`${location.origin}/`, 0), async () => {
    const projecting = maySignOut(state);
    await expect.element(question).toHaveAccessibleDescription(/^The outputs keep their picture/);
    await page.getByRole('button', { name: 'Sign Out' }).click();
    expect(await projecting).toBe(true);
  });
});
