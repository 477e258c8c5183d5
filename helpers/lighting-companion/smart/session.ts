import { setMaxListeners } from 'node:events';
import { Refusal } from '../../../app/shared/refusal.ts';

/** A stretch of time in which something may be sent or kept. Work that began in one never reaches into the next. */
export class Session {
  #present = begin();

  get signal(): AbortSignal {
    return this.#present.signal;
  }

  /** Aborts what is under way. The next one begins at once. */
  end(): void {
    this.#present.abort(new Refusal('It was called off before it was done.'));
    this.#present = begin();
  }
}

function begin(): AbortController {
  const session = new AbortController();
  // One for each lamp that is spoken to at a time.
  setMaxListeners(0, session.signal);
  return session;
}
