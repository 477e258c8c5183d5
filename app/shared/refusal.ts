/** An error whose message is one sentence for the operator. Any other error is a fault of ours. */
export class Refusal extends Error {
  override readonly name = 'Refusal';

  /** By its name: the bridge is a script of its own, and brings its own copy of this class into the page. */
  static override [Symbol.hasInstance](value: unknown): value is Refusal {
    return value instanceof Error && value.name === 'Refusal';
  }
}

/** One step of a check that says what is wrong. */
export function refuseUnless(sound: boolean, sentence: string): asserts sound {
  if (!sound) throw new Refusal(sentence);
}
