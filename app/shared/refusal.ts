/**
 * What a program may go by when another one refuses: both ends of the wire know these. Within one process a kind of
 * refusal is a class of its own.
 */
const refusalCodes = [
  // The host.
  'host-gone',
  'plugins-gone',
  'plugins-stopped',
  'camera-not-connected',
  'camera-without-video',
  'agent-timed-out',
  // The lighting companion.
  'lights-taken',
  'console-unpaired',
  'frames-awaited',
  'change-pending',
  // The service, to a guest.
  'invitation-invalid',
  'room-ended',
  'guest-unknown',
] as const;
export type RefusalCode = (typeof refusalCodes)[number];

/** In which a helper names the code of a refusal whose sentence is its answer's text. */
export const REFUSAL_HEADER = 'X-Corvellan-Refusal';

/** Of what came over a wire. */
export const refusalCodeIn = (value: unknown): RefusalCode | undefined => refusalCodes.find((code) => code === value);

/**
 * An error whose message is one sentence for the operator. Any other error is a fault of ours. Nothing but people may
 * depend on the sentence, which is worded anew at any time.
 */
export class Refusal extends Error {
  override readonly name = 'Refusal';
  readonly code: RefusalCode | undefined;

  constructor(sentence: string, code?: RefusalCode) {
    super(sentence);
    this.code = code;
  }

  /** By its name: the bridge is a script of its own, and brings its own copy of this class into the page. */
  static override [Symbol.hasInstance](value: unknown): boolean {
    // biome-ignore lint/complexity/noThisInStatic: kinds of refusals inherit this, and not every refusal is of their kind
    const { prototype } = this;
    if (prototype === Refusal.prototype) return value instanceof Error && value.name === 'Refusal';
    return Object.prototype.isPrototypeOf.call(prototype, Object(value));
  }
}

/** One step of a check that says what is wrong. */
export function refuseUnless(sound: boolean, sentence: string, code?: RefusalCode): asserts sound {
  if (!sound) throw new Refusal(sentence, code);
}

export const refusalCodeOf = (problem: unknown): RefusalCode | undefined =>
  problem instanceof Refusal ? problem.code : undefined;

/** Also of what isn't a refusal: that a disk is full, only the system's own words tell. */
export const messageOf = (problem: unknown, otherwise = String(problem)): string =>
  (problem instanceof Error && problem.message) || otherwise;
