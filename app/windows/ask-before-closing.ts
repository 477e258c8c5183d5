import type { PlatformWindow } from '../platform/platform.ts';

type Closing = {
  /** Whether anything could end with the window. */
  readonly isInUse: () => boolean;
  /** Asks the operator, if need be. */
  readonly mayClose: () => Promise<boolean>;
};

/** The window of "Pop Out" takes a stream and a recording with it. A page that has ended has nothing left to lose. */
export function askBeforeClosing(window: PlatformWindow, { isInUse, mayClose }: Closing): void {
  let isAsking = false;
  async function closeIfMeant(): Promise<void> {
    isAsking = true;
    const isMeant = await mayClose().catch(() => true);
    isAsking = false;
    if (isMeant) await window.destroy();
  }
  window.on('close', () => {
    if (!isInUse()) return true;
    if (!isAsking) closeIfMeant().catch(console.error);
    return false;
  });
}
