import { setTimeout as wait } from 'node:timers/promises';
import { within } from '../../shared/waiting.ts';
import type { Session } from '../protocol.ts';

const FRAME_MS = 1000 / 15;
const SHOT_MS = 3000;
/** A screenshot spends longer waiting for the browser's frames than lies between two of ours. */
const MOST_UNDER_WAY = 3;
/** So many pictures in a row that are the same: the page rests. */
const AT_REST = 4;

/**
 * Tells a page's pictures, 15 a second at most, until the page is closed. They are screenshots: the browser's screencast
 * darkens whatever is half transparent, and drops the end of a fade. It only wakes us when a page that rested moves.
 */
export async function watchPictures(
  session: Session,
  painted: (png: Uint8Array) => void,
  stop: AbortSignal,
): Promise<void> {
  let shown = '';
  let looked = Promise.resolve(true);

  /** False when the picture is still the same. Pictures are told in the order in which they were asked for. */
  function look(): Promise<boolean> {
    const shooting = session.send('Page.captureScreenshot', { format: 'png', optimizeForSpeed: true });
    // A page that goes to another in this moment gives none, or never answers.
    const shot = within(SHOT_MS, shooting).catch(() => undefined);
    looked = looked.then(async () => {
      const { data } = (await shot) ?? {};
      if (!data || stop.aborted) return true;
      if (data === shown) return false;
      shown = data;
      painted(Buffer.from(data, 'base64'));
      return true;
    });
    return looked;
  }

  while (!stop.aborted) {
    const underWay: Promise<boolean>[] = [];
    for (let same = 0; same < AT_REST && !stop.aborted; ) {
      underWay.push(look());
      const [isNew] = await Promise.all([underWay.length < MOST_UNDER_WAY || underWay.shift(), wait(FRAME_MS)]);
      same = isNew ? 0 : same + 1;
    }
    if (!stop.aborted) await rest(session, look);
  }
}

/** Ends when the page shows something else. */
async function rest(session: Session, look: () => Promise<boolean>): Promise<void> {
  let end = () => {};
  await new Promise<void>((wake) => {
    let first: string | undefined;
    end = session.on('Page.screencastFrame', ({ data, sessionId }) => {
      // A page may paint on and on without any change.
      setTimeout(() => session.post('Page.screencastFrameAck', { sessionId }), FRAME_MS);
      // It may have changed just before this first frame.
      if (first === undefined) void look().then((isNew) => isNew && wake());
      first ??= data;
      if (data !== first) wake();
    });
    session.send('Page.startScreencast', { format: 'png' }).catch(() => wake());
  });
  end();
  session.post('Page.stopScreencast');
}
