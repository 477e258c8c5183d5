import { displayAt, withDesk } from '../model/displays.ts';
import { readDesk } from './desk-display.ts';
import { screensOf } from './screens.ts';

/** Keeps the screen from going dark in the middle of a sermon. */
export function keepScreenAwake({ document, navigator }: Window): () => void {
  let lock: WakeLockSentinel | undefined;
  let ended = false;

  // The browser lets go of the screen whenever the page is out of sight.
  const ask = async (): Promise<void> => {
    if (ended || document.visibilityState !== 'visible') return;
    lock = await navigator.wakeLock?.request('screen').catch(() => undefined);
    if (ended) void lock?.release();
  };

  void ask();
  document.addEventListener('visibilitychange', ask);
  return () => {
    ended = true;
    document.removeEventListener('visibilitychange', ask);
    void lock?.release();
  };
}

/**
 * Fills the screen on the first click or key press: most browsers allow it only then. A window of the console's own
 * computer never covers the desk, where Escape closes it.
 */
export function fillScreenOnPress(page: Window, isOfConsole: boolean): () => void {
  const ending = new AbortController();
  const press = async (event: Event): Promise<void> => {
    if (isOfConsole && (await isOnDesk(page))) {
      if (event instanceof KeyboardEvent && event.key === 'Escape') page.close();
      return;
    }
    ending.abort();
    await enterFullscreen(page.document.documentElement);
  };
  page.addEventListener('pointerup', press, { signal: ending.signal });
  page.addEventListener('keydown', press, { signal: ending.signal });
  return () => ending.abort();
}

async function isOnDesk(page: Window): Promise<boolean> {
  const displays = await screensOf(page)
    ?.detect()
    .catch(() => undefined);
  const { screenX, screenY, outerWidth, outerHeight } = page;
  const fromDesk = withDesk(displays ?? [], await readDesk(page));
  return displayAt(fromDesk, { x: screenX + outerWidth / 2, y: screenY + outerHeight / 2 })?.isPrimary === true;
}

/** Always completes: a browser that refuses leaves the window as it is. */
export async function enterFullscreen(element: Element): Promise<void> {
  if (element.ownerDocument.fullscreenElement) return;
  await element.requestFullscreen({ navigationUI: 'hide' }).catch(() => {});
}
