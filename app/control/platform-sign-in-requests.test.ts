/*
 * Counts how often the opener is called for one good address and three others.
 */
import { expect, test, vi } from 'vitest';
import { settings } from '../settings.ts';
import { openConsole } from '../windows/testing/open-console.ts';
import { platformSignInRequests } from './platform-sign-in-requests.ts';

const { signInAddress } = settings.platforms.youtube;

test.each([
  [`${signInAddress}?state=1`, 1],
  [`${signInAddress}/../../elsewhere?state=1`, 0],
  [`https://example.org/?${signInAddress}?`, 0],
  ['file:///etc/passwd', 0],
])('%s reaches the system %i times', async (address, times) => {
  const open = vi.fn(async () => true);
  // `allSettled` absorbs the refusals, so the number of calls alone decides the result.
  await Promise.allSettled([platformSignInRequests(open)(address, await openConsole())]);
  expect(open).toHaveBeenCalledTimes(times);
});
