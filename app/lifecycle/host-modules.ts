/** A part of the host that has something to open, or to close. */
export type HostModule = {
  readonly name: string;
  open?(): unknown;
  close?(): unknown;
};

/** Opens modules one after the other, and closes those that it has reached the other way round. */
export class HostModules {
  readonly #reached: HostModule[] = [];
  #closing: Promise<void> | undefined;

  /** Gives whether all are open: the program can be ended in the middle of its start. */
  async open(modules: readonly HostModule[]): Promise<boolean> {
    for (const module of modules) {
      if (this.#closing) break;
      // Before it opens: one that fails halfway may have started something.
      this.#reached.push(module);
      await module.open?.();
    }
    return !this.#closing;
  }

  /** Never fails: one module's trouble must not leave the next one's helpers running. */
  close(): Promise<void> {
    this.#closing ??= this.#closeAll();
    return this.#closing;
  }

  async #closeAll(): Promise<void> {
    for (const module of this.#reached.toReversed()) {
      try {
        await module.close?.();
      } catch (error) {
        console.error(`${module.name} could not be closed:`, error);
      }
    }
  }
}
