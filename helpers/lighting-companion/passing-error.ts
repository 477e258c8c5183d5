const SHOWN_MS = 1000;

/** A fault that is over as soon as it happened. It stands long enough for a status read to find it. */
export class PassingError {
  /** How often there was one. */
  count = 0;
  #text = '';
  #until = 0;

  note(text: string): void {
    this.count += 1;
    this.#text = text;
    this.#until = performance.now() + SHOWN_MS;
  }

  get text(): string | undefined {
    return performance.now() < this.#until ? this.#text : undefined;
  }
}
