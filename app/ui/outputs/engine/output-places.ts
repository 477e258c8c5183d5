import { type Check, isListOf, isRecordWithEach, isText, readAs } from '../../../shared/check.ts';
import { isOutputPlace, type OutputPlace } from '../model/output-place.ts';

const KEY = 'corvellan-output-places';
const DISPLAYS_KEY = 'corvellan-output-displays';

/**
 * Where the output windows were put, by output key. The windows outlive the console's page, and so does this: it lies
 * in the console's window, which a reload and a crash leave as it is.
 */
export class OutputPlaces {
  readonly #window: Window;
  #places: Readonly<Record<string, OutputPlace>>;
  #displays: readonly string[];

  constructor(window: Window) {
    this.#window = window;
    this.#places = this.#read(KEY, isRecordWithEach(isOutputPlace)) ?? {};
    this.#displays = this.#read(DISPLAYS_KEY, isListOf(isText)) ?? [];
  }

  get all(): readonly (readonly [key: string, place: OutputPlace])[] {
    return Object.entries(this.#places);
  }

  get(key: string): OutputPlace | undefined {
    return this.#places[key];
  }

  set(key: string, place: OutputPlace): void {
    this.#places = { ...this.#places, [key]: place };
    this.#write(KEY, this.#places);
  }

  /** The ids of the displays that were there when the outputs were last put on theirs. */
  get displays(): readonly string[] {
    return this.#displays;
  }

  set displays(ids: readonly string[]) {
    this.#displays = ids;
    this.#write(DISPLAYS_KEY, ids);
  }

  #write(key: string, value: unknown): void {
    try {
      this.#window.sessionStorage.setItem(key, JSON.stringify(value));
    } catch {
      // This window keeps nothing: only a reload forgets them.
    }
  }

  #read<T>(key: string, check: Check<T>): T | undefined {
    try {
      return readAs(check, JSON.parse(this.#window.sessionStorage.getItem(key) ?? 'null'));
    } catch {
      return undefined;
    }
  }
}
