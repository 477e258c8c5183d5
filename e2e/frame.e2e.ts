/*
 * Drives one running desktop through its console window, first by physical keys under four
 * keyboard layouts, then by moving the service to a floating window and back. What the console and
 * the projector show decides the outcome. The tests share that desktop, so each case starts from
 * what the one before left behind.
 */
import { expect, test } from 'vitest';
import { desktopForTests } from './fixture.ts';

const desktop = await desktopForTests();

/** Keys by their places, as the display counts them, named after the American keyboard. */
const [CTRL, W, Y, Z, B] = ['37', '25', '29', '52', '56'];

// Shortcuts follow the letter that a place types. On the German layout the place named Y types z,
// so undo is 37+29 and redo 37+52.
test.each([
  { layout: 'ru', undo: Z, redo: Y },
  { layout: 'il', undo: Z, redo: Y },
  { layout: 'de', undo: Y, redo: Z },
  { layout: 'fr', undo: W, redo: Y },
])('the keys run the console with the layout $layout', async ({ layout, undo, redo }) => {
  const { console } = desktop;
  await desktop.screens.setKeyboardLayout(layout);
  const shows = (background: string) =>
    expect.poll(() => console.words()).toMatch(new RegExp(`Program Background ?${background}`));
  await console.press('Golden Heaven 02');
  await shows('Golden Heaven 02');
  // Ending on an undo leaves Heaven Clouds 01 up, so the next layout's choice of Golden Heaven 02
  // is again a change to undo.
  for (const [key, background] of [
    [undo, 'Heaven Clouds 01'],
    [redo, 'Golden Heaven 02'],
    [undo, 'Heaven Clouds 01'],
  ] as const) {
    await desktop.pressKeys(`${CTRL}+${key}`);
    await shows(background);
  }
  await desktop.pressKeys(B);
  await console.reads('Program faded to black');
  await desktop.pressKeys(B);
  await console.reads('Program restored from black');
});

test('the service moves to a separate window after a question, and comes home when that closes', async () => {
  const { console, floatingConsole, projector } = desktop;
  await desktop.sendProgram();
  await console.reads('Program sent to Display 2');
  await console.press('Pop Out');
  await floatingConsole.press('Take control here');
  await floatingConsole.press('Cancel');
  await desktop.choose('Welcome Loop');
  await desktop.take();
  await projector.reads('Sunday Celebration');

  await floatingConsole.press('Take control here');
  await floatingConsole.press('Move it here');
  await console.reads('Corvellan is open in another window');
  await floatingConsole.press('Pop Out');
  await floatingConsole.reads('This console is in a separate window already');
  await floatingConsole.press('Select Prayer Night');
  await floatingConsole.press('TAKE');
  await projector.reads('Wednesday Prayer Night');

  // The timer lets the evaluation answer before its own window is gone.
  await floatingConsole.evaluate('void setTimeout(() => window.close())');
  await console.reads('Wednesday Prayer Night');
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  await projector.reads('Perfect submission');
});
