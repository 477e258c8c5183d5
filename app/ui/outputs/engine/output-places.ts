import { isRecordWithEach } from '../../../shared/check.ts';
import { isOutputPlace, type OutputPlace } from '../model/output-place.ts';

const KEY = 'corvellan-output-places';

const isPlaces = isRecordWithEach(isOutputPlace);

/**
 * Where the output windows were put, by output key. The windows outlive the console's page, and so does this: it lies
 * in the console's window, which a reload and a crash leave as it is.
 */
export class OutputPlaces {
  readonly #window: Window;
  #places: Readonly<Record<string, OutputPlace>>;

  constructor(window: Window) {
    this.#window = window;
    this.#places = this.#read();
  }

  get all(): readonly (readonly [key: string, place: OutputPlace])[] {
    return Object.entries(this.#places);
  }

  get(key: string): OutputPlace | undefined {
    return this.#places[key];
  }

  set(key: string, place: OutputPlace): void {
    this.#places = { ...this.#places, [key]: place };
    try {
      this.#window.sessionStorage.setItem(KEY, JSON.stringify(this.#places));
    } catch {
      // This window keeps nothing: only a reload forgets them.
    }
  }

  #read(): Readonly<Record<string, OutputPlace>> {
    try {
      const left: unknown = JSON.parse(this.#window.sessionStorage.getItem(KEY) ?? '{}');
      return isPlaces(left) ? left : {};
    } catch {
      return {};
    }
  }
}
