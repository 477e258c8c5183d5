import { inTurn } from '../../../shared/in-turn.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { storedText } from '../model/stored-text.ts';
import type { KeyValueStore } from './storage.ts';

export type KeptRules<T> = {
  /** Fails on what can't be read. */
  readonly read: (text: string) => T;
  readonly write?: (value: T) => string;
  /** What a save says when another window has saved one since this one was read. */
  readonly overtaken: string;
  /** Saving once more then replaces the other window's, which becomes the copy before. */
  readonly mayInsist?: boolean;
  /** For what the one console writes, with every step of a fader and while its page goes: see `KeyValueStore.replace`. */
  readonly atOnce?: boolean;
  /** The name under which a recovery sets aside what it replaces. */
  readonly setAsideAs?: string;
};

/**
 * A stored record that must not be lost. What a save replaces lives on under `:previous`, and what a recovery replaces
 * under `:corrupt`. Nothing that can't be read, or that another window has saved, is written over unasked; a save that
 * fails changes neither the record nor its copies.
 */
export class KeptRecord<T> {
  readonly #store: KeyValueStore;
  readonly #key: string;
  readonly #rules: KeptRules<T>;
  readonly #inTurn = inTurn();
  /** What is stored, as far as this record has read or written it. */
  #known: unknown;
  #value: T | undefined;
  /** Why it can't be read. */
  #damage: unknown;
  #isGivenUp = false;

  constructor(store: KeyValueStore, key: string, rules: KeptRules<T>) {
    this.#store = store;
    this.#key = key;
    this.#rules = rules;
    this.#look();
  }

  /** As it lies there, readable or not. */
  get text(): string | undefined {
    return storedText(this.#store.get(this.#key));
  }

  get isDamaged(): boolean {
    return this.#damage !== undefined;
  }

  /** As it was last read or written here. */
  get value(): T | undefined {
    return this.#value;
  }

  /** With what another window has saved meanwhile. Nothing when nothing is stored; fails on what can't be read. */
  read(): T | undefined {
    if (this.#store.get(this.#key) !== this.#known) this.#look();
    if (this.#damage) throw this.#damage;
    return this.#value;
  }

  /** What a save would write. Fails as that would, before the disk is asked. */
  textOf(value: T): string {
    return this.#rules.write?.(value) ?? JSON.stringify(value);
  }

  /** `overtaken` takes the place of the record's own sentence. */
  async save(value: T, overtaken = this.#rules.overtaken): Promise<void> {
    const text = this.textOf(value);
    const { atOnce = false, mayInsist = false } = this.#rules;
    const write = async (): Promise<void> => {
      if (this.#isGivenUp) this.#known = this.#store.get(this.#key);
      else if (this.#damage) throw this.#damage;
      const expected = this.#known;
      const aside = `${this.#key}:${this.#damage ? this.#aside : 'previous'}`;
      const writing = this.#store.replace(this.#key, expected, text, { aside, atOnce });
      // The store remembers it already, whatever the disk will say.
      if (atOnce) this.#known = this.#store.get(this.#key);
      if (!(await writing)) {
        this.#known = expected;
        if (mayInsist) this.#isGivenUp = true;
        throw new Refusal(overtaken);
      }
      // At once, a newer one may be on its way already.
      if (!atOnce) this.#known = text;
      this.#settle(value);
    };
    // A second press must not take the first for another window's. A page that is about to go can't wait.
    await (atOnce ? write() : this.#inTurn(write));
  }

  /**
   * The operator has brought something else in the place of what is stored, such as an import: the next save may replace
   * that, whatever it is.
   */
  giveUpStored(): void {
    this.#isGivenUp = true;
  }

  /** The copy before the last save. Fails when there is none, or when it can't be read either. */
  previous(none: string): T {
    const text = storedText(this.#store.get(`${this.#key}:previous`));
    refuseUnless(text !== undefined && text !== '', none);
    return this.#rules.read(text);
  }

  /** Puts the copy before, or a new record, in the place of what is stored, and sets that aside. */
  async startAnew(value: T): Promise<void> {
    const text = this.textOf(value);
    await this.#inTurn(async () => {
      const aside = `${this.#key}:${this.#aside}`;
      const isWritten = await this.#store.replace(this.#key, this.#store.get(this.#key), text, { aside });
      refuseUnless(isWritten, this.#rules.overtaken);
      this.#known = text;
      this.#settle(value);
    });
  }

  get #aside(): string {
    return this.#rules.setAsideAs ?? 'corrupt';
  }

  #look(): void {
    this.#known = this.#store.get(this.#key);
    this.#value = undefined;
    this.#damage = undefined;
    const { text } = this;
    try {
      if (text !== undefined) this.#value = this.#rules.read(text);
    } catch (problem) {
      this.#damage = problem;
    }
  }

  #settle(value: T): void {
    this.#value = value;
    this.#damage = undefined;
    this.#isGivenUp = false;
  }
}
