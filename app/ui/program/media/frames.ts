type Listener = (now: number) => void;

/** The one frame loop of a window. It rests while nobody listens. */
export class Frames {
  readonly #listeners = new Set<Listener>();
  readonly #window: Window;
  #isAsked = false;

  constructor(window: Window) {
    this.#window = window;
  }

  /** Calls before each frame, with the wall clock, until the returned function is called. */
  listen(listener: Listener): () => void {
    this.#listeners.add(listener);
    this.#ask();
    return () => this.#listeners.delete(listener);
  }

  #ask(): void {
    if (this.#isAsked || this.#listeners.size === 0) return;
    this.#isAsked = true;
    this.#window.requestAnimationFrame(() => {
      this.#isAsked = false;
      this.#ask();
      const now = Date.now();
      for (const listener of [...this.#listeners]) {
        // One broken picture must not stop the others.
        try {
          listener(now);
        } catch (problem) {
          reportError(problem);
        }
      }
    });
  }
}

const loops = new WeakMap<Window, Frames>();

export function framesOf(window: Window): Frames {
  const frames = loops.get(window) ?? new Frames(window);
  loops.set(window, frames);
  return frames;
}
