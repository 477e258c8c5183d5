/*
 * Pulls pictures of a web page from the host and tells the feed of each new picture or changed
 * status. One picture is held at a time, and its version goes along with the next request.
 */
import { LOADING_WEB_LINK } from '../../../shared/web-link.ts';
import { FrameFeeds } from './frame-feeds.ts';
import { decodeFrame, keepPulling } from './host-frames.ts';

const RETRY_MS = 500;
const NO_VERSION = -1;

/** The pages that the host renders. It closes one that no window asks for any more. */
export const webLinkFrames = new FrameFeeds(async (url, tell, stop) => {
  const host = window.corvellanFrames;
  if (!host) return tell(undefined, 'Open this layer in Corvellan Desktop.');
  let held: { readonly image?: ImageBitmap; readonly version: number; readonly status: string } | undefined;

  function hold(status: string, image?: ImageBitmap, version = NO_VERSION): void {
    if (!image && status === held?.status) return;
    held?.image?.close();
    // A status without a picture resets the version to -1, so the number of a closed picture isn't
    // sent again.
    held = { image, version, status };
    tell(image, status);
  }

  hold(LOADING_WEB_LINK);
  await keepPulling(stop, async () => {
    try {
      const { status, frame, version } = await host.webLink({ url, version: held?.version });
      if (frame) hold('', await decodeFrame(frame, 'image/png'), version);
      else if (status) hold(status);
    } catch {
      hold('Web Link is unavailable');
      return RETRY_MS;
    }
  });
  // The last picture has no successor that would close it.
  held?.image?.close();
});
