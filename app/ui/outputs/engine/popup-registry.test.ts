import { expect, test } from 'vitest';
import { createPopupRegistry } from './popup-registry.ts';

const address = 'https://console.test/?output=program';
/** How the console sees a window whose page runs in another process. */
const severed = { closed: true } as Window;

test('one window for an output, and another one as soon as the first is closed', async () => {
  const held = new Map<string, string>();
  let told = (): void => {};
  const registry = createPopupRegistry({
    open: async () => held,
    opened: () => new Promise((resolve) => (told = () => resolve(undefined))),
    ask: async () => undefined,
  });
  const open = async () => (await registry.open('program', address, () => severed)).created;

  expect(await open()).toBe(true);
  expect(await open()).toBe(false);
  held.set('program', address);
  told();
  expect(await open()).toBe(false);
  held.clear();
  expect(await open()).toBe(true);
});
