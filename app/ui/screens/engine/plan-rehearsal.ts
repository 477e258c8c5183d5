import { Signal } from '../../shell/signal.ts';
import type { Status } from '../../shell/status.ts';
import { advancePreviewClock, type ClockAction, type PreviewClock, stoppedClock } from '../model/preview-clock.ts';

import type { ScreenWindows } from './screen-windows.ts';

/** Walks the plan through the rundown. No output hears of it. */
export class PlanRehearsal {
  readonly rehearsing = new Signal(false);
  /** Empty: the first cue. */
  readonly cueId = new Signal('');
  readonly clock = new Signal<PreviewClock>(stoppedClock);
  readonly #windows: Pick<ScreenWindows, 'closeAll'>;
  readonly #message: Status;

  constructor(windows: Pick<ScreenWindows, 'closeAll'>, message: Status) {
    this.#windows = windows;
    this.#message = message;
  }

  /** A window that went on showing the live feed would be taken for the rehearsal. */
  async begin(): Promise<void> {
    if (await this.#windows.closeAll()) this.rehearsing.set(true);
    else this.#message.fail('Some output windows could not be closed. Close them manually before rehearsal.');
  }

  runClock(action: ClockAction): PreviewClock {
    this.clock.set(advancePreviewClock(this.clock.get(), action, performance.now()));
    return this.clock.get();
  }
}
