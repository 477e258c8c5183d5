import { type FromOutput, OUTPUT_TALK, type Standing, type ToOutput } from './output-talk.ts';

/**
 * For an output page: tells the console that it is open, and goes where the console wants it. A lock named after the
 * page's address is held until the page is gone, however it ends. A page without a secure origin has no locks; there
 * the console's own handle tells.
 */
export function attendConsole(page: Window = window): () => void {
  const address = page.location.href;
  const talk = new BroadcastChannel(OUTPUT_TALK);
  const tell = () => talk.postMessage({ from: address, standing: standingOf(page) } satisfies FromOutput);
  const closing = new AbortController();
  const closed = new Promise<void>((resolve) => closing.signal.addEventListener('abort', () => resolve()));

  talk.onmessage = async ({ data }: MessageEvent<ToOutput | FromOutput>) => {
    if (!('to' in data) || data.to !== address) return;
    if (data.close) return page.close();
    if (data.place) await take(page, data.place).catch(() => {});
    tell();
  };
  const hold = (): Promise<void> => {
    tell();
    return closed;
  };
  const { locks } = page.navigator;
  if (locks) locks.request(address, { mode: 'shared' }, hold).catch(() => {});
  else tell();
  return () => {
    closing.abort();
    talk.close();
  };
}

function standingOf(page: Window): Standing {
  const { screenX, screenY, outerWidth, outerHeight, document } = page;
  return {
    bounds: {
      x: Math.round(screenX),
      y: Math.round(screenY),
      width: Math.round(outerWidth),
      height: Math.round(outerHeight),
    },
    fullscreen: document.fullscreenElement !== null,
  };
}

async function take(page: Window, { bounds, fullscreen }: Standing): Promise<void> {
  const { document } = page;
  const { x, y, width, height } = bounds;
  const { screenX, screenY, outerWidth, outerHeight } = page;
  // Its corner may lie under the desktop's bar, which isn't part of the place.
  const [right, down] = [screenX + outerWidth / 2 - x, screenY + outerHeight / 2 - y];
  const there = right >= 0 && right < width && down >= 0 && down < height;
  if (document.fullscreenElement) {
    // A picture that already fills the right screen must not blink.
    if (fullscreen && there) return;
    await document.exitFullscreen();
  }
  page.moveTo(x, y);
  page.resizeTo(width, height);
  if (fullscreen) await document.documentElement.requestFullscreen({ navigationUI: 'hide' });
}
