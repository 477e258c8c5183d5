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

test.each([true, false])(
  'its window gets the keys back only if it had them, also before this host came: %s',
  async (had) => {
    const quiet = vi.spyOn(console, 'error').mockImplementation(() => {});
    onTestFinished(() => quiet.mockRestore());
    const window = await createMemoryPlatform().openMainWindow({ width: 1, height: 1, title: '' });
    vi.spyOn(window, 'evaluate').mockResolvedValueOnce(had);
    const load = vi.spyOn(window, 'load');
    const focus = vi.spyOn(window, 'focus');
    reviveOnCrash(window);
    window.isPageGone = true;
    window.emit('page-gone');
    await expect.poll(() => load).toHaveBeenCalledTimes(1);
    expect(focus).toHaveBeenCalledTimes(had ? 1 : 0);
  },
);
