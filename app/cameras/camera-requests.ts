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
    if (request.op === 'connect') video.reset(request.id);
    return reply;
  };
}

/** A lease belongs to one page: it ends when that page does, also while it is still being made. */
export function cameraVideoRequests(video: PtzVideo): Handler {
  /** Counts the pages that each window has shown. */
  const epochs = new WeakMap<PlatformWindow, number>();

  function watch(window: PlatformWindow): void {
    epochs.set(window, 0);
    const leave = () => {
      epochs.set(window, (epochs.get(window) ?? 0) + 1);
      video.releaseOwner(window);
    };
    for (const event of ['closed', 'page-gone', 'navigation'] as const) window.on(event, leave);
  }

  return async (request, window) => {
    if (!epochs.has(window)) watch(window);
    const epoch = epochs.get(window);
    const reply = await video.handle(window, asRecord(request));
    if (epochs.get(window) === epoch) return reply;
    if (typeof reply.lease === 'string') video.release(reply.lease);
    throw new Refusal('Camera window closed.');
  };
}

/** No camera moves on once the operator can't stop it. */
export function guardCameras(cameras: PtzCameras, page: ConsolePage): void {
  const stop = () => void cameras.stopAll().catch(console.error);
  page.window.on('blur', () => {
    cameras.motionAllowed = false;
    stop();
  });
  page.window.on('focus', () => {
    cameras.motionAllowed = true;
  });
  page.window.on('hide', stop);
  page.onLeave(stop);
}
