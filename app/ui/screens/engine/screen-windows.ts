import type { DesktopBridge } from '../../../shared/bridge.ts';
import { isScreenKey } from '../../../shared/output-windows.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { OutputPages } from '../../outputs/engine/output-pages.ts';
import { HANDING_OVER } from '../../shell/engine/console-lock.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import type { PhysicalDisplay } from '../model/screen-display.ts';
import { writeIdentification } from './identification.ts';

const IDENTIFY_MS = 5000;
const MISPLACED = 'Display placement was refused. Output window was closed.';

/** Returns those that are still open. */
function closeWindows(windows: readonly Window[]): Window[] {
  return [...new Set(windows)].filter((opened) => {
    try {
      opened.close();
      return !opened.closed;
    } catch {
      return true;
    }
  });
}

/**
 * The windows that Screens puts on displays. A feed runs in a process of its own, beyond the reach of its handle: it is
 * known by its address, also to a console that was loaded again.
 */
export class ScreenWindows {
  readonly #page: Window;
  readonly #bridge: DesktopBridge | undefined;
  readonly #pages = new OutputPages();
  /** Feeds on their way: one that doesn't listen yet can't be told to close. */
  readonly #opening = new Set<Promise<unknown>>();
  #numbers: Window[] = [];
  #handedOver = false;
  readonly #handOver = (): void => {
    this.#handedOver = true;
  };

  constructor(page: Window, bridge: DesktopBridge | undefined) {
    this.#page = page;
    this.#bridge = bridge;
    page.addEventListener(HANDING_OVER, this.#handOver);
  }

  /** `link` is the address of an output channel. */
  async openFeed(link: string, screenId: string, display: PhysicalDisplay): Promise<void> {
    const id = randomUuid();
    const address = `${link}&screen=${id}`;
    this.#open(address, `corvellan-screen-${screenId}-${id}`, display);
    const opening = this.#pages.opened(address);
    this.#opening.add(opening);
    await opening;
    this.#opening.delete(opening);
    if (await this.#place(`screen:${id}`, address, display)) return;
    await this.#pages.dismiss(address);
    throw new Refusal(MISPLACED);
  }

  identify(number: number, name: string, display: PhysicalDisplay): void {
    const opened = this.#open('', `corvellan-identify-${randomUuid()}`, display);
    this.#numbers.push(opened);
    const orClose = (work: () => void, refusal: string): void => {
      try {
        work();
      } catch {
        closeWindows([opened]);
        throw new Refusal(refusal);
      }
    };
    orClose(() => {
      opened.moveTo(display.left, display.top);
      opened.resizeTo(display.width, display.height);
    }, MISPLACED);
    orClose(
      () => writeIdentification(opened.document, number, name),
      'Screen identification could not be shown. Close its window manually if still open.',
    );
    setTimeout(() => closeWindows([opened]), IDENTIFY_MS);
  }

  /** The addresses of the feeds that are open. */
  async feeds(): Promise<readonly string[]> {
    await Promise.all(this.#opening);
    return [...(await this.#pages.open())].flatMap(([key, address]) => (isScreenKey(key) ? [address] : []));
  }

  /** `false`: some are still open. */
  async closeAll(): Promise<boolean> {
    this.#numbers = closeWindows(this.#numbers);
    const gone = await Promise.all((await this.feeds()).map((address) => this.#pages.dismiss(address)));
    return this.#numbers.length === 0 && gone.every(Boolean);
  }

  /** The feeds stay for a console that takes over: the audience must not see the operator change windows. */
  close(): void {
    this.#page.removeEventListener(HANDING_OVER, this.#handOver);
    if (this.#handedOver) this.#pages.close();
    else void this.closeAll().finally(() => this.#pages.close());
  }

  #open(address: string, name: string, { left, top, width, height }: PhysicalDisplay): Window {
    const opened = this.#page.open(address, name, `popup=yes,left=${left},top=${top},width=${width},height=${height}`);
    if (!opened) throw new Refusal('Output popup was blocked. Allow popups and try again.');
    return opened;
  }

  /** The host can fill a display unasked; a browser waits for a click in the window. */
  async #place(key: string, address: string, { left: x, top: y, width, height }: PhysicalDisplay): Promise<boolean> {
    const bounds = { x, y, width, height };
    if (this.#bridge) return this.#bridge.outputs({ op: 'place', key, bounds, fullscreen: true }).catch(() => false);
    return (await this.#pages.ask(address, { bounds, fullscreen: false })) !== undefined;
  }
}
