import type { Word } from '../kit/index.ts';
import { sentenceOf } from './engine/sentence-of.ts';
import { Signal } from './signal.ts';

type Standing = Word & {
  /** Something that was attempted hasn't ended yet. */
  readonly isBusy: boolean;
};

/** How it went, in one part of the program. The newest word stands, whatever it is. */
export class Status {
  readonly #standing: Signal<Standing>;
  readonly get: () => Standing;
  readonly subscribe: Signal<Standing>['subscribe'];
  /** Counts words and attempts: an attempt answers only while it is the newest of them. */
  #turn = 0;
  #underWay = 0;

  constructor(text = '') {
    this.#standing = new Signal<Standing>({ text, tone: 'news', isBusy: false });
    this.get = this.#standing.get;
    this.subscribe = this.#standing.subscribe;
  }

  say(sentence: string): void {
    this.#turn += 1;
    this.#standing.change({ text: sentence, tone: 'news' });
  }

  /** Takes a sentence, or what was thrown and the sentence that stands for a fault of ours. */
  fail(sentence: string): void;
  fail(problem: unknown, fallback: string): void;
  fail(reason: unknown, fallback = String(reason)): void {
    this.#turn += 1;
    this.#standing.change({
      text: typeof reason === 'string' ? reason : sentenceOf(reason, fallback),
      tone: 'failure',
    });
  }

  /**
   * Does the work, and tells how it went: with the sentence that the work gives, if any, or with the reason why it
   * failed. Meanwhile the work may `say` what it is doing. After any newer word it has nothing to tell any more.
   * Answers whether it went well.
   */
  async attempt(work: (say: (sentence: string) => void) => unknown, fallback: string): Promise<boolean> {
    this.#turn += 1;
    const turn = this.#turn;
    const tell = (word: Word) => turn === this.#turn && this.#standing.change(word);
    try {
      const pending = work((text) => tell({ text, tone: 'working' }));
      const answer = pending instanceof Promise ? await this.#busyWith(pending) : pending;
      // What was good news before still is; an old failure is over.
      if (typeof answer === 'string') tell({ text: answer, tone: 'news' });
      else if (this.get().tone !== 'news') tell({ text: '', tone: 'news' });
      return true;
    } catch (problem) {
      tell({ text: sentenceOf(problem, fallback), tone: 'failure' });
      return false;
    }
  }

  async #busyWith(pending: Promise<unknown>): Promise<unknown> {
    this.#underWay += 1;
    this.#standing.change({ isBusy: true });
    try {
      return await pending;
    } finally {
      this.#underWay -= 1;
      this.#standing.change({ isBusy: this.#underWay > 0 });
    }
  }
}
