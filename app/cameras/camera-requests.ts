import type { Handler } from '../bridge/bridge-server.ts';
import type { PlatformWindow } from '../platform/platform.ts';
import { requestRules } from '../shared/bridge.ts';
import { asRecord, isRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import type { ConsolePage } from '../windows/console-page.ts';
import type { PtzCameras } from './ptz-cameras.ts';
import type { PtzVideo } from './ptz-video.ts';

const LONGEST_REQUEST = 8192;

export function ptzRequests(cameras: PtzCameras, video: PtzVideo): Handler {
  return async (request) => {
    if (!isRecord(request) || JSON.stringify(request).length > LONGEST_REQUEST) {
      throw new Refusal(requestRules.ptz.refusal);
    }
    const reply = await cameras.handle(request);
    if (request.op === 'connect') video.reset(String(request.id));
    return reply;
  };
}

/** A lease belongs to one page: it ends when that page does, also while it is still being made. */
export function cameraVideoRequests(video: PtzVideo): Handler {
  const watched = new WeakSet<PlatformWindow>();
  return (request, window) => {
    if (!watched.has(window)) {
      watched.add(window);
      for (const event of ['closed', 'page-gone', 'navigation'] as const)
        window.on(event, () => video.releaseOwner(window));
    }
    return video.handle(window, asRecord(request));
  };
}

/** No camera turns on and on once the operator can't let go. One on its way to a saved shot arrives there. */
export function guardCameras(cameras: PtzCameras, page: ConsolePage): void {
  const stop = () => void cameras.endHolds().catch(console.error);
  page.on('blur', () => {
    cameras.motionAllowed = false;
    stop();
  });
  page.on('focus', () => {
    cameras.motionAllowed = true;
  });
  page.on('hide', stop);
  page.on('leave', stop);
}
