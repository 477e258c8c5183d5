import { Listeners } from '../platform/listeners.ts';
import type { PlatformWindow } from '../platform/platform.ts';
import { ANSWER_DOOR, type PageAnswers, SHOW_STATUS } from '../shared/bridge.ts';

type Question = keyof PageAnswers;
type Answer<Name extends Question> = Awaited<ReturnType<PageAnswers[Name]>>;

/** `leave`: whatever the page held is lost. */
type PageEvents = Readonly<Record<'focus' | 'blur' | 'hide' | 'leave', () => void>>;

/** The page that runs the service, as the host asks it for things: the main window's, or another console's. */
export class ConsolePage {
  readonly #home: PlatformWindow;
  #window: PlatformWindow;
  readonly #watched = new WeakSet<PlatformWindow>();
  readonly #listeners = new Listeners<PageEvents>();

  constructor(mainWindow: PlatformWindow) {
    this.#home = mainWindow;
    this.#window = mainWindow;
    this.#watch(mainWindow);
  }

  get window(): PlatformWindow {
    return this.#window;
  }

  /** The service goes on in that window, and comes home to the main one when it closes. */
  moveTo(window: PlatformWindow): void {
    if (window === this.#window) return;
    this.#listeners.emit('leave');
    this.#window = window;
    this.#watch(window);
    // Whoever called for the service sits before it, and no event tells of a focus that was there before.
    this.#listeners.emit('focus');
  }

  /** Nothing when the page has nobody to answer. Fails with the page's own message, and when it goes away meanwhile. */
  async ask<Name extends Question>(name: Name, ...value: Parameters<PageAnswers[Name]>) {
    return (await this.hear(name, ...value))?.value;
  }

  /** Like `ask`, for answers that may themselves be nothing. */
  async hear<Name extends Question>(name: Name, ...value: Parameters<PageAnswers[Name]>) {
    const { window } = this;
    const question = JSON.stringify([window.secret, name, ...value]);
    let stopWatching = () => {};
    // The browser leaves open for ever what a page was asked when its process ended.
    const gone = new Promise<never>((_, reject) => {
      stopWatching = window.on('page-gone', () => reject(new Error('The page has ended')));
    });
    const asked = window.evaluate<{ value: Answer<Name> } | undefined>(`window.${ANSWER_DOOR}?.(...${question})`);
    return Promise.race([asked, gone]).finally(stopWatching);
  }

  /** Brings the window before the operator, from the tray too. */
  async show(): Promise<void> {
    await this.window.show();
  }

  async showStatus(): Promise<void> {
    await this.show();
    await this.window.evaluate(`void dispatchEvent(new Event('${SHOW_STATUS}'))`);
  }

  /** As a link in it would: it asks first while a service runs. */
  async visit(path: string): Promise<void> {
    await this.show();
    await this.window.evaluate(`void location.assign('${path}')`);
  }

  /** Hears of whichever page runs the service then. */
  on(event: keyof PageEvents, listener: () => void): void {
    this.#listeners.on(event, listener);
  }

  #watch(window: PlatformWindow): void {
    if (this.#watched.has(window)) return;
    this.#watched.add(window);
    const tell = (event: keyof PageEvents) => () => void (window === this.#window && this.#listeners.emit(event));
    for (const event of ['focus', 'blur', 'hide'] as const) window.on(event, tell(event));
    for (const event of ['page-gone', 'navigation'] as const) window.on(event, tell('leave'));
    window.on('closed', () => {
      if (window !== this.#window || window === this.#home) return;
      this.moveTo(this.#home);
      // It may have been closed to the tray meanwhile.
      this.#home.show().catch(() => {});
    });
  }
}
