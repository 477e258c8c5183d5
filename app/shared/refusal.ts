/** An error whose message is one sentence for the operator. Any other error is a fault of ours. */
export class Refusal extends Error {
  override readonly name = 'Refusal';

  /** By its name: the bridge is a script of its own, and brings its own copy of this class into the page. */
  static override [Symbol.hasInstance](value: unknown): boolean {
    // biome-ignore lint/complexity/noThisInStatic: kinds of refusals inherit this, and not every refusal is of their kind
    const { prototype } = this;
    if (prototype === Refusal.prototype) return value instanceof Error && value.name === 'Refusal';
    return Object.prototype.isPrototypeOf.call(prototype, Object(value));
  }
}

/** One step of a check that says what is wrong. */
export function refuseUnless(sound: boolean, sentence: string): asserts sound {
  if (!sound) throw new Refusal(sentence);
}

/** Also of what isn't a refusal: that a disk is full, only the system's own words tell. */
export const messageOf = (problem: unknown, otherwise = String(problem)): string =>
  (problem instanceof Error && problem.message) || otherwise;
