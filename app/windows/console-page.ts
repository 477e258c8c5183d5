import type { PlatformWindow } from '../platform/platform.ts';
import { ANSWER_DOOR, type PageAnswers, SHOW_STATUS } from '../shared/bridge.ts';

type Question = keyof PageAnswers;
type Answer<Name extends Question> = Awaited<ReturnType<PageAnswers[Name]>>;

/** The page in the main window, as the host asks it for things. */
export class ConsolePage {
  readonly window: PlatformWindow;

  constructor(window: PlatformWindow) {
    this.window = window;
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

  /** Whatever the page held is lost: its process ended, or it starts to go elsewhere. */
  onLeave(listener: () => void): void {
    this.window.on('page-gone', listener);
    this.window.on('navigation', listener);
  }
}
