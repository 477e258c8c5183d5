import { expect, onTestFinished, test, vi } from 'vitest';
import { attendConsole } from './attend-console.ts';
import { OUTPUT_TALK } from './output-talk.ts';

test.each([
  ['stays as it is on its display, whose bar it covers', { x: 1920, y: 25, width: 1280, height: 695 }, 0],
  ['goes to another one', { x: 0, y: 25, width: 1920, height: 1055 }, 1],
])('a picture that fills the screen %s', async (_, bounds, moves) => {
  const moveTo = vi.fn();
  const page = {
    ...{ screenX: 1920, screenY: 0, outerWidth: 1280, outerHeight: 720, moveTo, resizeTo: vi.fn() },
    ...{ location: { href: 'output' }, navigator: {} },
    document: { fullscreenElement: {}, exitFullscreen: vi.fn(), documentElement: { requestFullscreen: vi.fn() } },
  };
  const console = new BroadcastChannel(OUTPUT_TALK);
  const answered = () => new Promise((resolve) => console.addEventListener('message', resolve, { once: true }));
  const hello = answered();
  const leave = attendConsole(page as unknown as Window);
  onTestFinished(() => {
    leave();
    console.close();
  });
  await hello;
  const answer = answered();
  console.postMessage({ to: 'output', place: { bounds, fullscreen: true } });
  await answer;
  expect(moveTo).toHaveBeenCalledTimes(moves);
});
