import { setTimeout as wait } from 'node:timers/promises';
import type { ConsolePage } from './console-page.ts';
import type { MessageBoxes } from './message-boxes.ts';

type HidingOptions = {
  readonly page: ConsolePage;
  readonly boxes: Pick<MessageBoxes, 'show'>;
  /** Whether the desktop shows an icon that brings the window back. */
  readonly hasTray: () => Promise<boolean>;
  readonly isQuitting: () => boolean;
};

const LONGEST_PAUSE_MS = 15_000;

/** Outputs, stream and sound live in the main window's page: closing hides it, and it works on unseen. */
export function hideOnClose({ page, boxes, hasTray, isQuitting }: HidingOptions): void {
  let knowsWayBack = false;
  let isHiding = false;

  async function hide(): Promise<void> {
    if (!knowsWayBack && !(await hasTray())) {
      const answer = await boxes.show({
        kind: 'question',
        message: 'Corvellan keeps running',
        detail:
          'Outputs, stream and sound go on while this window is hidden. This desktop has no tray: start Corvellan again to bring the window back. To end everything, choose Quit Corvellan in the Corvellan menu.',
        buttons: ['Cancel', 'Hide window'],
        preferred: 'Hide window',
        cancel: 'Cancel',
      });
      if (answer === 'Cancel') return;
      knowsWayBack = true;
    }
    await page.window.hide();
  }

  page.window.on('close', () => {
    if (isQuitting()) return true;
    if (isHiding) return false;
    isHiding = true;
    hide()
      .catch(console.error)
      .finally(() => {
        isHiding = false;
      });
    return false;
  });
}

/** A console whose process has ended opens again where the account left off; ever more slowly when it keeps ending. */
export function reviveOnCrash({ window }: ConsolePage, address: string): void {
  let pause = 0;
  let revivedAt = 0;
  window.on('page-gone', async () => {
    pause = Date.now() - revivedAt > LONGEST_PAUSE_MS ? 0 : Math.min(LONGEST_PAUSE_MS, pause * 2 || 500);
    console.error('The console ended unexpectedly and opens again. What the outputs show stays.');
    await wait(pause);
    revivedAt = Date.now();
    await window.load(address).catch(console.error);
  });
}
