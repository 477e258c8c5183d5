import { expect, onTestFinished, test, vi } from 'vitest';
import { stayOnAir } from './stay-on-air.ts';

test.each([
  ['a link on air', { href: '/desktop-backgrounds' }, false, true],
  ['a link off air', { href: '/desktop-backgrounds' }, true, false],
  ['a download on air', { href: '/loop.mp4', download: 'loop.mp4' }, false, false],
])('%s', async (_, link, mayLeave, held) => {
  const say = vi.fn();
  onTestFinished(stayOnAir(() => mayLeave, say));
  const wasHeld = new Promise((resolve) => {
    const stay = (event: NavigateEvent): void => {
      resolve(event.defaultPrevented);
      event.preventDefault();
    };
    navigation.addEventListener('navigate', stay, { once: true });
  });
  Object.assign(document.createElement('a'), link).click();
  expect([await wasHeld, say.mock.calls.length]).toEqual([held, Number(held)]);
});
