import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { freePort } from '../app/keeper/free-port.ts';
import type { Bounds } from '../app/platform/platform.ts';
import { menuEntries } from '../app/shared/application-menu.ts';
import { fixedOutputChannels } from '../app/ui/outputs/model/channels.ts';
import { displayIdFor } from '../app/ui/outputs/model/displays.ts';
import { outputFeedLabel } from '../app/ui/outputs/model/feed.ts';
import type { OutputChannel, OutputFeed } from '../app/ui/outputs/model/output-channel.ts';
import { STORE_NAME } from '../app/ui/shell/engine/storage.ts';
import type { Page } from './door.ts';
import { until } from './patience.ts';
import { ProgramCopy } from './program-copy.ts';
import { differences, VirtualDesktop } from './virtual-desktop.ts';

const deskAndProjector = [
  { width: 1600, height: 1000 },
  { width: 1280, height: 720 },
];

export const pictures = fileURLToPath(new URL('../pictures', import.meta.url));
const search = ['search', '--onlyvisible', '--name', 'Corvellan Halvane'];

export const operator = { name: 'Grace Church', email: 'booth@grace.example', password: 'Hymns-1779' };
const RESUME_KEY = `corvellan-halvane-auto-resume:${operator.email}`;

const isConsole = ({ protocol, searchParams }: URL) => protocol === 'https:' && !searchParams.has('output');

/** What an operator sees of the program, and does with it. */
export class Desktop extends ProgramCopy {
  /** Everything that it keeps lies in the folder. */
  static async open(folder: string, sizes = deskAndProjector): Promise<Desktop> {
    mkdirSync(join(folder, 'data'), { recursive: true });
    // The first sign-in asks for MIDI. On this desktop somebody has answered already.
    writeFileSync(join(folder, 'data', 'permissions.json'), '{"midi":true}');
    const [service, https, encoder, lighting] = await Promise.all([freePort(), freePort(), freePort(), freePort()]);
    return new Desktop(folder, await VirtualDesktop.open(folder, sizes), { service, https, encoder, lighting });
  }

  /** The main window. */
  get console(): Page {
    return this.page((address, hasOpener) => isConsole(address) && !hasOpener);
  }

  /** The window of "Pop Out". */
  get floatingConsole(): Page {
    return this.page((address, hasOpener) => isConsole(address) && hasOpener);
  }

  /** The window that shows Program. */
  get projector(): Page {
    return this.page(({ searchParams }) => searchParams.get('output') === 'program' && !searchParams.has('channel'));
  }

  /** A window that Screens has opened. */
  get venueScreen(): Page {
    return this.page(({ searchParams }) => searchParams.has('screen'));
  }

  /** The window of an output channel. */
  output(channelId: string): Page {
    return this.page(({ searchParams }) => searchParams.get('channel') === channelId);
  }

  /** Puts values where the console finds them when it opens, and opens it anew. */
  async keep(values: Readonly<Record<string, unknown>>): Promise<void> {
    const { console } = this;
    await console.reads('Corvellan Halvane');
    await console.evaluate(`new Promise((resolve, reject) => {
      indexedDB.open('${STORE_NAME}').onsuccess = ({ target: { result: database } }) => {
        const writing = database.transaction('values', 'readwrite');
        for (const [key, value] of Object.entries(${JSON.stringify(values)})) writing.objectStore('values').put(value, key);
        writing.oncomplete = resolve;
        writing.onabort = reject;
      };
    })`);
    await console.reload();
  }

  /** What the disk holds of where the operator left off: an expression over its `data`. */
  leftOff(expression: string): Promise<unknown> {
    return this.onDisk(RESUME_KEY, `(({ data }) => ${expression})(value)`);
  }

  /** What the disk holds under the key: an expression over its `value`. Nothing before it is there. */
  onDisk(key: string, expression: string): Promise<unknown> {
    return this.console.evaluate(`new Promise((resolve) => {
      indexedDB.open('${STORE_NAME}').onsuccess = ({ target: { result: database } }) => {
        const reading = database.transaction('values').objectStore('values').get('${key}');
        reading.onsuccess = () => {
          database.close();
          const value = reading.result;
          resolve(value && ${expression});
        };
      };
    })`);
  }

  async createAccount({ name, email, password } = operator): Promise<void> {
    const { console } = this;
    await console.press('Create Account');
    await console.fill('Name', name);
    await console.fill('E-mail', email);
    await console.fill('Create password (8+ characters)', password);
    await console.fill('Confirm password', password);
    await console.key('Enter');
    await console.reads('Preview + Program');
  }

  /** Whether the console opens with its workspace, or asks who is there. */
  async isSignedIn(): Promise<boolean> {
    // Whatever workspace it was left in.
    const opening = /Undo recall|Create Account/;
    const [shown] = await until(
      'the console to open',
      async () => (await this.console.words().catch(() => '')).match(opening) ?? false,
    );
    return shown !== 'Create Account';
  }

  async signIn({ email, password } = operator): Promise<void> {
    const { console } = this;
    await console.press('Sign In');
    await console.fill('E-mail', email);
    await console.fill('Password', password);
    await console.key('Enter');
    await console.reads('Preview + Program');
  }

  async signOut(): Promise<void> {
    const { console } = this;
    await console.press('Account');
    await console.pick('Sign Out');
    const next = /Sign out during the service|Create Account/;
    const [shown] = await until('the way out', async () => (await console.words()).match(next) ?? false);
    if (shown !== 'Create Account') await console.press('Sign Out');
  }

  /** Chooses an entry of the program's own menus. */
  async menu(title: string, entry: string): Promise<void> {
    const keys = menuEntries.find(({ label }) => label === entry)?.keys;
    await this.console.pick(title);
    await this.console.pick(keys ? `${entry} ${keys}` : entry);
  }

  /** Chooses an entry of the project bar's File menu. */
  async file(entry: string): Promise<void> {
    await this.console.press('File');
    await this.console.pick(entry);
  }

  /** Brings a cue of the rundown into Preview. */
  choose(title: string): Promise<void> {
    return this.console.press(`Select ${title}`);
  }

  /** Puts Preview on Program. */
  take(): Promise<void> {
    return this.console.press('TAKE');
  }

  /**
   * Opens the window that shows Program, on the next screen, and waits for the console's word on it: until then the
   * console comes to the front again, and that word would replace those of the next action.
   */
  async sendProgram(): Promise<void> {
    const { console } = this;
    // Watched, since other news may follow before the next look.
    await console.evaluate(`{
      window.isSent = false;
      new MutationObserver((_, watch) => {
        window.isSent = /Program (sent to|opened as)/.test(document.body.textContent);
        if (isSent) watch.disconnect();
      }).observe(document.body, { subtree: true, childList: true, characterData: true });
    }`);
    await console.press('Send Program');
    await until('Program to be sent', () => console.evaluate<boolean>('isSent'));
  }

  /** Opens an output's window by its tile, in the drawer below the backgrounds. */
  async openOutput(label: string, feed: OutputFeed): Promise<void> {
    await this.#setOutputDrawer(true);
    await this.console.press(`${label} ${outputFeedLabel(feed)} / Open output`);
    await this.#setOutputDrawer(false);
  }

  /** A notice that comes in this moment moves the drawer, and the click goes amiss: a person clicks again. */
  async #setOutputDrawer(open: boolean): Promise<void> {
    const drawer = `document.querySelector('[aria-label="Program monitor routing"]')`;
    await until('the drawer of the outputs', async () => {
      if ((await this.console.evaluate(`${drawer}.open`)) === open) return true;
      await this.console.unfold(await this.console.evaluate(`${drawer}.firstChild.innerText.replace(/\\s+/g, ' ')`));
      return false;
    });
  }

  /** The outputs of a first start, each on the screen that is named for it. */
  channelsOn(screenOf: Readonly<Record<string, number>>): readonly OutputChannel[] {
    return fixedOutputChannels.map((channel) => {
      const screen = screenOf[channel.id];
      if (screen === undefined) return channel;
      const { x: left, y: top, width, height } = this.screens.place(screen);
      return { ...channel, displayId: displayIdFor({ label: '', left, top, width, height, isPrimary: false }, screen) };
    });
  }

  /**
   * How many points of the projector's screen differ from the page of its window: a frame around it, a message over it
   * or a mouse pointer.
   */
  async disturbances(): Promise<number> {
    const { x, y, width, height } = this.screens.place(1);
    await this.screens.movePointer(x + width / 2, y + height / 2);
    const [seen, meant] = [join(this.folder, 'seen.png'), join(this.folder, 'meant.png')];
    await Promise.all([this.screens.photograph(1, seen), this.projector.capture(meant)]);
    return differences(seen, meant);
  }

  /** The titles of the windows whose middles lie on a screen, or where it stands by now. */
  async windowsOn(screen: number | Bounds): Promise<readonly string[]> {
    const { x, width } = typeof screen === 'number' ? this.screens.place(screen) : screen;
    const found = await this.screens.operate('search', '--onlyvisible', '--class', 'Corvellan');
    const ids = found.split('\n').filter(Boolean);
    const looks = await Promise.all(
      ids.map((id) => this.screens.operate('getwindowname', id, 'getwindowgeometry', id)),
    );
    return looks.flatMap((look) => {
      const [, title = '', left, span] = look.match(/^(.*)\n.*\n.*Position: (-?\d+).*\n.*Geometry: (\d+)/) ?? [];
      const middle = Number(left) + Number(span) / 2;
      return middle > x && middle < x + width ? [title] : [];
    });
  }

  /** Presses keys on the keyboard while the main window has it. */
  async pressKeys(keys: string): Promise<void> {
    await this.screens.operate(...search, 'windowactivate', '--sync');
    // Apart: keys that are meant for one window stay down when they make it go away.
    await this.screens.operate('key', keys);
  }

  /** Closes the main window as people do, by the window manager. Without a tray, the first time brings a question. */
  closeConsole(): Promise<void> {
    return this.pressKeys('alt+F4');
  }

  async minimiseConsole(): Promise<void> {
    await this.screens.operate(...search, 'windowminimize', '--sync', '%@');
  }

  /** Waits for the box in which the program says why it has ended, and closes it. */
  async closeLastWord(): Promise<void> {
    const box = ['search', '--onlyvisible', '--name', '^Corvellan$'];
    await until('a last word', async () => (await this.screens.operate(...box)) !== '');
    await until('the box to close', async () => {
      await this.screens.operate(...box, 'windowactivate', '--sync', 'key', 'Return').catch(() => {});
      return (await this.screens.operate(...box)) === '';
    });
  }

  async showsConsole(): Promise<boolean> {
    return (await this.screens.operate(...search)) !== '';
  }

  /** Keeps a picture of every screen, for people who look after the test. */
  async photograph(name: string): Promise<void> {
    const file = (screen: number) => join(pictures, `${name}-${screen === 0 ? 'desk' : `projector-${screen}`}.png`);
    await Promise.all(this.screens.screens.map((_, screen) => this.screens.photograph(screen, file(screen))));
  }
}
