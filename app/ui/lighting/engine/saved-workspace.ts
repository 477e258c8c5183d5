import { isText } from '../../../shared/check.ts';
import { remembered } from '../../../shared/keep.ts';
import { type LightingWorkspaceState, restoreConsoleWorkspace } from '../../../shared/lighting/console-workspace.ts';
import { LARGEST_SHOW, parseLightingShow, readLightingShow } from '../../../shared/lighting/parse-show.ts';
import type { LightingShow } from '../../../shared/lighting/show.ts';
import { asRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';

export function parseLightingWorkspace(text: string) {
  const show = parseLightingShow(text);
  return { show, workspace: restoreConsoleWorkspace(asRecord(JSON.parse(text)).workspace, show) };
}

/** One account's show and working state on the disk, with the text that it replaced and one that was found damaged. */
export class SavedLightingWorkspace {
  readonly #store: KeyValueStore;
  readonly #key: string;
  /** A fader step changes the workspace alone: the show is checked and written out once. */
  readonly #showText = remembered((show: LightingShow) => JSON.stringify(readLightingShow(show)));
  /** The stored text, when it is known to be a show. */
  #sound: string | undefined;
  /** The store's memory is ahead of its disk. */
  #refused = false;

  constructor(store: KeyValueStore, key: string) {
    this.#store = store;
    this.#key = key;
  }

  /** Whatever lies there, readable or not. */
  get text(): string | undefined {
    return this.#textUnder(this.#key);
  }

  /** Nothing when nothing is stored; fails on what can't be read. */
  read() {
    const { text } = this;
    if (text === undefined) return undefined;
    const saved = parseLightingWorkspace(text);
    this.#sound = text;
    return saved;
  }

  /** What a save would write. Fails as that would, before the disk is asked. */
  textOf(show: LightingShow, workspace: LightingWorkspaceState): string {
    const text = `${this.#showText(show).slice(0, -1)},"workspace":${JSON.stringify(workspace)}}`;
    refuseUnless(text.length <= LARGEST_SHOW, 'Lighting workspace exceeds 2 MB; export your show');
    return text;
  }

  /** Never writes over a damaged text. Both writes begin before it returns: the page may be about to go. */
  async saveLightingWorkspace(show: LightingShow, workspace: LightingWorkspaceState): Promise<void> {
    const [text, stored] = [this.textOf(show, workspace), this.text];
    if (text === stored && !this.#refused) return;
    if (stored !== undefined && stored !== this.#sound) parseLightingShow(stored);
    const replaces = stored !== undefined && stored !== text;
    this.#sound = text;
    this.#refused = true;
    await Promise.all([replaces && this.#store.set(`${this.#key}:previous`, stored), this.#store.set(this.#key, text)]);
    this.#refused = false;
  }

  async recoverPreviousCopy(): Promise<LightingShow> {
    const previous = this.#textUnder(`${this.#key}:previous`);
    refuseUnless(previous !== undefined, 'No previous saved copy exists');
    const show = parseLightingShow(previous);
    await this.saveWithCorruptBackup(show);
    return show;
  }

  /** The damaged text is on the disk a second time before the show takes its place. */
  async saveWithCorruptBackup(show: LightingShow): Promise<void> {
    const [text, damaged] = [this.#showText(show), this.#store.get(this.#key)];
    // After a refused attempt the store's memory holds our own text, which must not take the damaged one's place.
    if (damaged !== undefined && damaged !== this.#sound) await this.#store.set(`${this.#key}:corrupt`, damaged);
    this.#sound = text;
    await this.#store.set(this.#key, text);
  }

  #textUnder(key: string): string | undefined {
    const value = this.#store.get(key);
    return value === undefined || isText(value) ? value : JSON.stringify(value);
  }
}
