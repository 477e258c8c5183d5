import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { connect } from 'node:net';
import type { Protocol } from 'devtools-protocol';
import { Connection, Session } from '../app/platform/protocol.ts';
import { within } from '../app/shared/waiting.ts';
import { until } from './patience.ts';
import { click, hold } from './pointer.ts';

const CAPTURE_MS = 10_000;

export type PageTest = (address: URL, hasOpener: boolean) => boolean;

/** Speaks to the pages of the running program, beside its host. */
export class Door {
  readonly #connection: Connection;
  readonly #browser: Session;
  /** One for each page. The browser would keep what every further one has cost until the page closes. */
  readonly #sessions = new Map<string, Promise<Session>>();

  private constructor(connection: Connection) {
    this.#connection = connection;
    this.#browser = new Session(connection);
  }

  static open(socketPath: string): Promise<Door> {
    return until('the browser to answer', async () => {
      const socket = connect(socketPath);
      try {
        await once(socket, 'connect');
        const door = new Door(new Connection(socket, socket));
        await door.#browser.send('Browser.getVersion');
        return door;
      } catch {
        return false;
      }
    });
  }

  /** The page at an address that the test accepts. It may open later: whatever is asked of it waits until it is there. */
  page(isIt: PageTest): Page {
    return new Page(() =>
      until('a window to open', async () => {
        const { targetInfos } = await this.#browser.send('Target.getTargets');
        const target = targetInfos.find(
          ({ type, url, canAccessOpener }) =>
            type === 'page' && URL.canParse(url) && isIt(new URL(url), canAccessOpener),
        );
        if (!target) return undefined;
        const { targetId } = target;
        const session = this.#sessions.get(targetId) ?? this.#attach(targetId);
        this.#sessions.set(targetId, session);
        return session;
      }),
    );
  }

  async #attach(targetId: string): Promise<Session> {
    const { sessionId } = await this.#browser.send('Target.attachToTarget', { targetId, flatten: true });
    const session = new Session(this.#connection, sessionId);
    const stop = this.#browser.on('Target.detachedFromTarget', (gone) => {
      if (gone.sessionId !== sessionId) return;
      stop();
      this.#sessions.delete(targetId);
      // A window that closes leaves its last questions unanswered.
      session.close();
    });
    return session;
  }
}

/** One page, by what a person sees of it: words, and the names of buttons and fields. */
export class Page {
  readonly #session: () => Promise<Session>;
  readonly #send: Session['send'] = async (method, ...params) => (await this.#session()).send(method, ...params);

  constructor(attach: () => Promise<Session>) {
    let session: Promise<Session> | undefined;
    this.#session = () => (session ??= attach());
  }

  /** Waits until the browser knows that the page's process has ended. */
  async crashed(): Promise<void> {
    const session = await this.#session();
    await new Promise<void>((resolve) => {
      session.on('Inspector.targetCrashed', resolve);
      session.post('Inspector.enable');
    });
  }

  async evaluate<T>(expression: string): Promise<T> {
    const { result, exceptionDetails } = await this.#send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    });
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  /** How many bytes its objects take, without those that nothing holds any more. */
  async heap(): Promise<number> {
    await this.#send('HeapProfiler.collectGarbage');
    return (await this.#send('Runtime.getHeapUsage')).usedSize;
  }

  /** Runs a script before the page's own, from its next load on. */
  async prepare(script: string): Promise<void> {
    await this.#send('Page.enable');
    await this.#send('Page.addScriptToEvaluateOnNewDocument', { source: script });
  }

  async reload(): Promise<void> {
    // Asked for by the page itself: nobody else may take a page away from a service.
    await this.evaluate('window.isOld = true; setTimeout(() => location.reload())');
    await until('the page to load again', () =>
      this.evaluate<boolean>('!window.isOld && document.readyState === "complete"').catch(() => false),
    );
  }

  /** All words that stand on the page, whatever lines they are set in. */
  words(): Promise<string> {
    return this.evaluate("(document.body?.innerText ?? '').replace(/\\s+/g, ' ')");
  }

  /** Waits until the words stand on the page. */
  async reads(words: string): Promise<void> {
    // A page that is just being loaded can't be read.
    const isThere = async () => (await this.words().catch(() => '')).includes(words);
    await until(`“${words}” to appear`, isThere).catch((problem) => this.#tell(problem));
  }

  /** Clicks a button by its name. */
  press(name: string): Promise<void> {
    return this.#click('button', name);
  }

  /** Keeps a button down until the returned function is called. */
  hold(name: string): Promise<() => Promise<void>> {
    return hold(this.#send, name);
  }

  /** Opens the menu of a control. */
  rightClick(role: 'button' | 'slider' | 'textbox', name: string): Promise<void> {
    return this.#click(role, name, 'right');
  }

  /** Chooses an entry of the open menu. */
  pick(name: string): Promise<void> {
    return this.#click('menuitem', name);
  }

  /** Opens or shuts a drawer, by all words of its heading. */
  unfold(heading: string): Promise<void> {
    return this.#click('DisclosureTriangle', heading);
  }

  /** The same for a drawer that shuts its neighbours. */
  unfoldAlone(heading: string): Promise<void> {
    return this.#click('DisclosureTriangleGrouped', heading);
  }

  /** Turns a switch on or off. */
  flip(name: string): Promise<void> {
    return this.#click('switch', name);
  }

  /** Checks or unchecks a box. */
  tick(name: string): Promise<void> {
    return this.#click('checkbox', name);
  }

  /** Brings a tab to the front. */
  open(name: string): Promise<void> {
    return this.#click('tab', name);
  }

  /** Chooses the entry with these words from a labelled list. The list itself opens in no page that could be clicked. */
  async select(label: string, words: string): Promise<void> {
    const choose = `(() => {
      const list = [...document.querySelectorAll('select')].find((it) =>
        it.checkVisibility() && (it.ariaLabel ?? it.labels[0]?.firstChild.textContent) === ${JSON.stringify(label)});
      const entry = [...(list?.options ?? [])].find(({ text }) => text.includes(${JSON.stringify(words)}));
      if (!entry || list.disabled) return undefined;
      if (entry.matches(':disabled')) return 'disabled';
      entry.selected = true;
      list.dispatchEvent(new Event('change', { bubbles: true }));
      return 'chosen';
    })()`;
    const result = await until(`“${words}” in “${label}”`, () => this.evaluate<string | undefined>(choose));
    if (result !== 'chosen') throw new Error(`“${words}” is ${result}`);
  }

  /** Puts the slider of that name to a value. */
  async slide(name: string, value: number): Promise<void> {
    const move = `(() => {
      const slider = document.querySelector(${JSON.stringify(`input[type="range"][aria-label="${name}"]`)});
      if (!slider) return false;
      Reflect.set(HTMLInputElement.prototype, 'value', ${value}, slider);
      return slider.dispatchEvent(new Event('input', { bubbles: true }));
    })()`;
    await until(`slider “${name}”`, () => this.evaluate<boolean>(move));
  }

  async key(key: 'Enter'): Promise<void> {
    await this.#send('Input.dispatchKeyEvent', {
      type: 'keyDown',
      key,
      code: key,
      text: '\r',
      windowsVirtualKeyCode: 13,
    });
    await this.#send('Input.dispatchKeyEvent', { type: 'keyUp', key, code: key, windowsVirtualKeyCode: 13 });
  }

  /** Answers the file dialog of a button, which no test can reach: the file goes to the field behind it. */
  async giveFile(button: string, path: string): Promise<void> {
    const expression = `[...document.querySelectorAll('button + input[type="file"]')].find((it) =>
      it.previousElementSibling.textContent === ${JSON.stringify(button)})`;
    const objectId = await until(
      `button “${button}”`,
      async () => (await this.#send('Runtime.evaluate', { expression })).result.objectId,
    );
    await this.#send('DOM.setFileInputFiles', { objectId, files: [path] });
  }

  async fill(
    label: string,
    text: string,
    role: 'textbox' | 'searchbox' | 'combobox' | 'spinbutton' = 'textbox',
  ): Promise<void> {
    await this.#click(role, label);
    await this.#send('Input.dispatchKeyEvent', { type: 'keyDown', commands: ['selectAll'] });
    await this.#send('Input.insertText', { text });
  }

  /** What the page itself paints, without anything that lies over it: all of it, or a part, as sharp as its scale asks. */
  async capture(file: string, clip?: Protocol.Page.Viewport): Promise<void> {
    // A page that is loaded again in this moment never answers.
    const seen = await until('a picture of the page', () =>
      within(CAPTURE_MS, this.#send('Page.captureScreenshot', { clip })),
    );
    writeFileSync(file, seen.data, 'base64');
  }

  #click(role: string, name: string, button: 'left' | 'right' = 'left'): Promise<void> {
    return click(this.#send, role, name, button).catch((problem) => this.#tell(problem));
  }

  /** Why a person would have given up here. */
  async #tell(problem: Error): Promise<never> {
    throw new Error(`${problem.message}. The page reads: ${await this.words().catch(String)}`);
  }
}
