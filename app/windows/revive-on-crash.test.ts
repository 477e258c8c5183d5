import { expect, onTestFinished, test, vi } from 'vitest';
import { createMemoryPlatform } from '../platform/memory.ts';
import { reviveOnCrash } from './revive-on-crash.ts';

test('a page whose new process ends as well is loaded until it is there', async () => {
  const quiet = vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => quiet.mockRestore());
  const window = await createMemoryPlatform().openMainWindow({ width: 1, height: 1, title: '' });
  const load = vi.spyOn(window, 'load').mockRejectedValueOnce(new Error('net::ERR_ABORTED'));
  reviveOnCrash(window);
  window.isPageGone = true;
  window.emit('page-gone');
  await expect.poll(() => load).toHaveBeenCalledTimes(2);
});
