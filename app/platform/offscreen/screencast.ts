import type { Ending } from '../platform.ts';
import type { Session } from '../protocol.ts';

const FRAME_MS = 1000 / 15;
const SETTLED_MS = 250;

/** Tells a page's pictures, 15 a second at most. The browser sends another whenever one is acknowledged. */
export function screencast(session: Session, painted: (png: Uint8Array) => void): Ending {
  let due = 0;
  let frames = 0;
  let settling: NodeJS.Timeout | undefined;

  function start(): void {
    frames = 0;
    session.post('Page.stopScreencast');
    session.post('Page.startScreencast', { format: 'png' });
  }

  const end = session.on('Page.screencastFrame', ({ data, sessionId }) => {
    painted(Buffer.from(data, 'base64'));
    frames += 1;
    const now = performance.now();
    due = Math.max(now, due + FRAME_MS);
    setTimeout(() => session.post('Page.screencastFrameAck', { sessionId }), due - now);
    // What is painted while the browser waits is dropped, and may be the end of a fade. A new start brings that picture.
    clearTimeout(settling);
    if (frames > 2) settling = setTimeout(start, due - now + SETTLED_MS);
  });
  start();
  return () => {
    end();
    clearTimeout(settling);
  };
}
