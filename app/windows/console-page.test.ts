import { expect, test } from 'vitest';
import { createMemoryPlatform, type MemoryWindow } from '../platform/memory.ts';
import { ConsolePage } from './console-page.ts';

test('the host asks and hears the window that has the service, which comes home when that closes', async () => {
  const platform = createMemoryPlatform();
  platform.setWindowRule(() => ({ allow: true }));
  const main = await platform.openMainWindow({ width: 1, height: 1, title: '' });
  const floating = platform.opens(main, 'https://console.test/') as MemoryWindow;
  main.answer = () => ({ value: false });
  floating.answer = () => ({ value: true });
  const page = new ConsolePage(main);
  const heard: string[] = [];
  for (const event of ['focus', 'blur', 'leave'] as const) page.on(event, () => heard.push(event));

  main.emit('blur');
  page.moveTo(floating);
  // The page before is lost to the host, and the operator sits before this one.
  expect(heard.splice(0)).toEqual(['blur', 'leave', 'focus']);
  expect(await page.ask('prepare-update')).toBe(true);
  main.emit('navigation', main.url);
  floating.emit('blur');
  expect(heard.splice(0)).toEqual(['blur']);

  await main.hide();
  await floating.destroy();
  expect(main.isVisible).toBe(true);
  // Once for whoever sat before the other window, and once since it was shown.
  expect(heard).toEqual(['leave', 'focus', 'focus']);
  expect(await page.ask('prepare-update')).toBe(false);
});
