import { withOwnNames } from '../model/displays.ts';
import type { DetectedDisplay } from '../model/output-channel.ts';

/** What a browser tells of all screens, after the person allowed it. */
type ScreenDetails = EventTarget & {
  readonly screens: readonly (DetectedDisplay & EventTarget)[];
  readonly currentScreen?: DetectedDisplay;
};

type ScreenWindow = { getScreenDetails?(): Promise<ScreenDetails> };

const recordOf = (screen: DetectedDisplay): DetectedDisplay => {
  const { label, left, top, width, height, availLeft, availTop, availWidth, availHeight, isPrimary } = screen;
  return { label, left, top, width, height, availLeft, availTop, availWidth, availHeight, isPrimary };
};

const recordsOf = ({ screens, currentScreen }: ScreenDetails): readonly DetectedDisplay[] =>
  withOwnNames(screens.map((screen) => ({ ...recordOf(screen), ...(screen === currentScreen && { isHere: true }) })));

/** The screens of this computer. `undefined` where the browser can't tell. */
export function screensOf(page: Window): Screens | undefined {
  const { getScreenDetails } = page as ScreenWindow;
  return getScreenDetails && new Screens(() => getScreenDetails.call(page));
}

export class Screens {
  private readonly details: () => Promise<ScreenDetails>;

  constructor(details: () => Promise<ScreenDetails>) {
    this.details = details;
  }

  /** Fails when the person, or the host, refuses. */
  async detect(): Promise<readonly DetectedDisplay[]> {
    return recordsOf(await this.details());
  }

  /** The screens now. Until the signal ends it, `changed` hears when one comes, goes, moves or takes another size. */
  async detectAndListen(changed: () => void, signal: AbortSignal): Promise<readonly DetectedDisplay[]> {
    const details = await this.details();
    details.addEventListener('screenschange', changed, { signal });
    for (const screen of details.screens) screen.addEventListener('change', changed, { signal });
    return recordsOf(details);
  }

  /** Tells the screens now and whenever one comes, goes, moves or takes another size. Quiet where that is refused. */
  watch(tell: (screens: readonly DetectedDisplay[]) => void): () => void {
    const end = new AbortController();
    const { signal } = end;
    this.details().then(
      (details) => {
        const look = (): void => {
          if (signal.aborted) return;
          // Those that have come. A listener counts once, however often it is added.
          for (const screen of details.screens) screen.addEventListener('change', look, { signal });
          tell(recordsOf(details));
        };
        details.addEventListener('screenschange', look, { signal });
        look();
      },
      () => {},
    );
    return () => end.abort();
  }
}
