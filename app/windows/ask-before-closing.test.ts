import { expect, test } from 'vitest';
import { askBeforeClosing } from './ask-before-closing.ts';
import { openConsole } from './testing/open-console.ts';

test('a console in use closes only on a yes, and is asked once however often somebody tries', async () => {
  const window = await openConsole();
  const answers: ((isMeant: boolean) => void)[] = [];
  let isInUse = true;
  const mayClose = () => new Promise<boolean>((resolve) => answers.push(resolve));
  askBeforeClosing(window, { isInUse: () => isInUse, mayClose });

  await Promise.all([window.close(), window.close()]);
  expect(answers).toHaveLength(1);
  answers[0]?.(false);
  await expect.poll(() => window.close().then(() => answers.length)).toBe(2);
  expect(window.isDestroyed).toBe(false);
  answers[1]?.(true);
  await expect.poll(() => window.isDestroyed).toBe(true);

  const idle = await openConsole();
  isInUse = false;
  askBeforeClosing(idle, { isInUse: () => isInUse, mayClose });
  await idle.close();
  expect(idle.isDestroyed).toBe(true);
});
