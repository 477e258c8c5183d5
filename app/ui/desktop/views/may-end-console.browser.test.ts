/*
 * Checks when the operator is asked before signing out, following a link or closing the tab. A
 * running service is feigned by changing the state or by holding a Web Lock under an output
 * window's name. Navigations are caught and cancelled by the tests themselves, since the page they
 * run in must stay.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { programWindowLink } from '../../outputs/model/links.ts';
import { drawConsole, tabOf } from '../../testing/draw-console.tsx';
import { openTestShell } from '../../testing/shell.ts';
import { askBeforeLeaving, maySignOut } from './may-end-console.ts';

const question = page.getByRole('alertdialog', { name: 'Sign out during the service?' });
const { state } = openTestShell().shell;

test('signing out asks first while a stream or a screen would suffer, and not before a service', async () => {
  expect(await maySignOut(state)).toBe(true);

  // A changed copy: the idle state is needed again further down.
  const onAir = { ...state, streaming: { ...state.streaming, live: true }, mixer: { ...state.mixer, running: true } };
  // Not awaited yet, as the promise waits for the dialog to be answered below.
  const streaming = maySignOut(onAir);
  await expect.element(question).toHaveAccessibleDescription('This ends the stream and the mixer’s sound.');
  await page.getByText('Cancel').click();
  expect(await streaming).toBe(false);

  // The lock is held while the callback runs, and for that long an output counts as open. The
  // state is idle, so the question can only come from the output.
  await navigator.locks.request(programWindowLink(`${location.origin}/`, 0), async () => {
    const projecting = maySignOut(state);
    await expect.element(question).toHaveAccessibleDescription(/^The outputs keep their picture/);
    await page.getByRole('button', { name: 'Sign Out' }).click();
    expect(await projecting).toBe(true);
  });
});

test('a link that would take the console’s place asks first while something runs; a download passes', async () => {
  const shell = drawConsole([tabOf('live', 'Live')]);
  shell.run((state) => ({ state: { ...state, mixer: { ...state.mixer, running: true } } }));
  // Has to come before the listeners of the test. Listeners run in the order they were added, so
  // these find the decision already made in defaultPrevented.
  onTestFinished(askBeforeLeaving({ bridge: undefined }));
  /** Whether the page would have gone. The test's own must stay. */
  const goes = (link: object) => {
    const gone = new Promise((resolve) => {
      const stay = (event: NavigateEvent): void => {
        // Reads the decision first and then cancels the navigation in either case.
        resolve(!event.defaultPrevented);
        event.preventDefault();
      };
      navigation.addEventListener('navigate', stay, { once: true });
    });
    // A link follows its address when clicked even if it isn't in the document.
    Object.assign(document.createElement('a'), link).click();
    return gone;
  };
  expect(await goes({ href: '/loop.mp4', download: 'loop.mp4' })).toBe(true);
  expect(await goes({ href: '/desktop-backgrounds' })).toBe(false);
  const leaving = page.getByRole('alertdialog', { name: 'Leave the console during the service?' });
  await expect.element(leaving).toHaveAccessibleDescription('This ends the mixer’s sound.');
  // Listens before "Leave" is pressed, as the agreed navigation follows from that press. It is a
  // second navigate event, which must not be held again.
  const left = new Promise<string>((resolve) => {
    const stay = (event: NavigateEvent): void => {
      resolve(event.defaultPrevented ? 'held' : new URL(event.destination.url).pathname);
      event.preventDefault();
    };
    navigation.addEventListener('navigate', stay, { once: true });
  });
  await page.getByRole('button', { name: 'Leave' }).click();
  expect(await left).toBe('/desktop-backgrounds');

  // “Administrator login”, in the administrator's console.
  expect(await goes({ href: location.href })).toBe(false);
  // Closes the dialog, so that it doesn't stand open into the next test.
  await page.getByText('Cancel').click();
});

test('a plain browser asks before its tab is closed while something runs', () => {
  const shell = drawConsole([tabOf('live', 'Live')]);
  onTestFinished(askBeforeLeaving({ bridge: undefined }));
  // dispatchEvent gives false when a listener has prevented the event. True therefore means that
  // the tab would close without a question.
  const closes = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
  expect(closes()).toBe(true);
  shell.run((state) => ({ state: { ...state, mixer: { ...state.mixer, running: true } } }));
  expect(closes()).toBe(false);
});
