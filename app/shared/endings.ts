// A page and Node both have it, and this folder is checked without either.
declare const console: { error(problem: unknown): void };

/** The means to close what a start has opened. */
export class Endings {
  readonly #endings: (() => void)[];

  constructor(endings: readonly (() => void)[] = []) {
    this.#endings = [...endings];
  }

  add(end: () => void): void {
    this.#endings.push(end);
  }

  /** The last first. One that fails must not keep the others open: sound and windows of the last account among them. */
  readonly end = (): void => {
    for (let end = this.#endings.pop(); end; end = this.#endings.pop()) {
      try {
        end();
      } catch (problem) {
        console.error(problem);
      }
    }
  };
}

/** Starts whole or not at all: what fails half-way is undone, and passed on whatever comes of the undoing. */
export async function orUndo<T>(start: () => T | Promise<T>, undo: () => unknown): Promise<T> {
  try {
    return await start();
  } catch (problem) {
    try {
      await undo();
    } catch (second) {
      console.error(second);
    }
    throw problem;
  }
}
