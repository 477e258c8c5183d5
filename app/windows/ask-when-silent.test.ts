import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMemoryPlatform } from '../platform/memory.ts';
import { askWhenSilent } from './ask-when-silent.ts';
import { ConsolePage } from './console-page.ts';
import { MessageBoxes } from './message-boxes.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const never = () => new Promise(() => {});

/** A watched console, and what its question is answered with. */
async function watchConsole(answer: () => string) {
  const window = await createMemoryPlatform().openMainWindow({ width: 1, height: 1, title: '' });
  const showAlone = vi.fn(async () => answer());
  const page = new ConsolePage(window);
  void askWhenSilent(page, new MessageBoxes(page, showAlone));
  return { window, showAlone };
}

test.each([
  ['that hangs is ended after a yes', 'Load again', never, 1],
  ['that came back meanwhile stays', 'Load again', () => true, 0],
  ['stays while somebody waits for it', 'Wait', never, 0],
])('a console %s', async (_, button, then, ends) => {
  const { window, showAlone } = await watchConsole(() => {
    window.answer = then;
    return button;
  });
  window.answer = () => true;
  const endPage = vi.spyOn(window, 'endPage');
  await vi.advanceTimersByTimeAsync(60_000);
  expect(showAlone).not.toHaveBeenCalled();

  window.answer = never;
  await vi.advanceTimersByTimeAsync(55_000);
  expect(showAlone).toHaveBeenCalledOnce();
  expect(endPage).toHaveBeenCalledTimes(ends);
});

test('a console that answers for a moment, and hangs again, is asked about all the same', async () => {
  const { window, showAlone } = await watchConsole(() => 'Wait');
  let looks = 0;
  window.answer = () => {
    looks += 1;
    return looks === 3 || never();
  };
  await vi.advanceTimersByTimeAsync(120_000);
  expect(showAlone).toHaveBeenCalled();
});

test('a console that waits for the answer to “Leave this page?” is not taken for one that hangs', async () => {
  const { window, showAlone } = await watchConsole(() => 'Wait');
  Object.assign(window, { answer: never, isAsking: true });
  await vi.advanceTimersByTimeAsync(120_000);
  expect(showAlone).not.toHaveBeenCalled();
  window.isAsking = false;
  await vi.advanceTimersByTimeAsync(120_000);
  expect(showAlone).toHaveBeenCalled();
});
