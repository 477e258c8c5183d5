import { expect, test } from 'vitest';
import { desktopForTests } from './fixture.ts';

const desktop = await desktopForTests();

test('an opener is built by hand, and counts down on the projector', async () => {
  const { console } = desktop;

  await console.open('Compositor');
  await console.press('Hide Camera Feed');
  await console.press('Hide Welcome Title');
  await console.press('Lower Third');
  await console.press('Countdown No Motion');
  await console.press('Add Selected Type');
  await desktop.photograph('compositor');
  await console.press('Send');
  await console.reads('Sunday Opener sent to Playlist');
  await desktop.take();
  await desktop.sendProgram();

  const shown = () =>
    desktop.projector.evaluate<string>(`[...document.querySelectorAll('[role=img]')].map((it) => it.ariaLabel).join()`);
  await expect.poll(shown).toMatch(/Pastor Name.*Starting soon.*04:[0-5]\d/);
});
