/*
 * Draws the update notice against a small host made of one state object and checks what the
 * operator reads and can press. The host answers each request with its present state, so a test
 * steers the notice by changing that object.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import type { UpdateState } from '../../../shared/app-update.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { draw } from '../../testing/draw.ts';
import { AppUpdateNotice } from './app-update-notice.tsx';

function drawNotice(change: Partial<UpdateState>) {
  const offered = { current: '1.0.0', latest: '1.1.0', available: true, automatic: true, progress: 0, message: '' };
  const host: { state: UpdateState } = { state: { ...offered, phase: 'idle', ...change } };
  // A download is ready at once and an installation is always refused; other requests just report
  // the state.
  async function updates({ op }: { readonly op: string }): Promise<UpdateState> {
    if (op === 'download') host.state = { ...host.state, phase: 'ready' };
    if (op === 'install') throw new Refusal('Close your Program output windows before updating.');
    return host.state;
  }
  draw(<AppUpdateNotice updates={updates} />);
  // Handed back so that a test can replace the state while the notice is on the page.
  return host;
}

const notice = page.getByRole('region', { name: 'Corvellan app update' });

test('a refused installation says why, and can be tried again', async () => {
  drawNotice({});
  await page.getByRole('button', { name: 'Update Corvellan' }).click();
  await expect.element(notice).toHaveTextContent('Close your Program output windows before updating.');
  // The refusal leaves the phase at ready, so the button now offers the installation alone and the
  // download is not repeated.
  await expect.element(page.getByRole('button', { name: 'Install and restart' })).toBeEnabled();
});

test('a system without an installer hears the version and gets no link; "Later" holds for that version only', async () => {
  const host = drawNotice({ automatic: false });
  await expect.element(notice).toHaveTextContent('Corvellan 1.1.0 is available');
  expect(notice.getByRole('link').elements()).toEqual([]);
  await page.getByRole('button', { name: 'Later' }).click();
  await expect.element(notice).not.toBeInTheDocument();
  // Nothing is pressed after this: the notice has to learn of 1.2.0 by its own checks, and 1.1.0
  // being put off must not hide it.
  host.state = { ...host.state, latest: '1.2.0' };
  await expect.element(notice).toHaveTextContent('Corvellan 1.2.0 is available');
});
