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

/** Fills the screen on the first click or key press: most browsers allow it only then. */
export function fillScreenOnPress(page: Window): () => void {
  const ending = new AbortController();
  const fill = (): void => {
    ending.abort();
    void enterFullscreen(page.document.documentElement);
  };
  page.addEventListener('pointerup', fill, { signal: ending.signal });
  page.addEventListener('keydown', fill, { signal: ending.signal });
  return () => ending.abort();
}

/** Always completes: a browser that refuses leaves the window as it is. */
export async function enterFullscreen(element: Element): Promise<void> {
  if (element.ownerDocument.fullscreenElement) return;
  await element.requestFullscreen({ navigationUI: 'hide' }).catch(() => {});
}
