import { atSoundTime, fade, LEAD_SECONDS } from './sound-time.ts';

/** So that a time can grow a little without a new line. */
const SPARE_SECONDS = 0.25;

/** From one end to the other. Without a line it takes no time. */
type Way = {
  readonly line: DelayNode | undefined;
  readonly fader: GainNode;
  /** The longest time that its line can hold. */
  readonly capacity: number;
  /** Since when it has been fed, on the context's clock. */
  readonly since: number;
};

/**
 * Joins two nodes with a delay of whole samples, and changes its time without a crack or a gap: a second way is set to
 * the new time, and faded to as soon as it has heard enough. While that goes on, only the latest time waits.
 */
export class SeamlessDelay {
  readonly #from: AudioNode;
  readonly #to: AudioNode;
  readonly #longest: number;
  #heard: Way;
  #other: Way | undefined;
  #seconds = 0;
  #wanted = 0;
  #callOff: (() => void) | undefined;

  /** `ready`: times up to this one come at once, and their memory is kept for them. */
  constructor(from: AudioNode, to: AudioNode, longest: number, ready = 0) {
    this.#from = from;
    this.#to = to;
    this.#longest = longest;
    this.#heard = this.#open(ready, 1);
    if (ready > 0) this.#other = this.#open(ready, 0);
  }

  set(seconds: number): void {
    const { currentTime, sampleRate } = this.#from.context;
    // A delay between two samples would dull the sound.
    this.#wanted = Math.round(seconds * sampleRate) / sampleRate;
    if (this.#wanted === this.#seconds || this.#callOff) return;
    const [last, next] = [this.#heard, this.#fitting(this.#wanted)];
    if (next.line) next.line.delayTime.value = this.#wanted;
    [this.#heard, this.#other, this.#seconds] = [next, last, this.#wanted];
    // Nobody has listened yet.
    if (currentTime === 0) {
      [next.fader.gain.value, last.fader.gain.value] = [1, 0];
      return;
    }
    const start = Math.max(currentTime, next.since + this.#seconds) + LEAD_SECONDS;
    fade(next.fader, 0, 1, start);
    this.#callOff = atSoundTime(this.#to, fade(last.fader, 1, 0, start), () => {
      this.#callOff = undefined;
      this.set(this.#wanted);
    });
  }

  close(): void {
    this.#callOff?.();
    for (const way of [this.#heard, this.#other]) if (way) this.#shut(way);
  }

  /** The way that isn't heard, or a new one in its place. */
  #fitting(seconds: number): Way {
    if (this.#other && this.#other.capacity >= seconds) return this.#other;
    if (this.#other) this.#shut(this.#other);
    return this.#open(Math.min(seconds + SPARE_SECONDS, this.#longest), 0);
  }

  #open(capacity: number, gain: number): Way {
    const { context } = this.#from;
    const fader = new GainNode(context, { gain });
    const line = capacity > 0 ? new DelayNode(context, { maxDelayTime: capacity }) : undefined;
    (line ? this.#from.connect(line) : this.#from).connect(fader).connect(this.#to);
    return { line, fader, capacity, since: context.currentTime };
  }

  #shut({ line, fader }: Way): void {
    unplug(this.#from, line ?? fader);
    line?.disconnect();
    fader.disconnect();
  }
}

export function unplug(from: AudioNode, to: AudioNode): void {
  try {
    from.disconnect(to);
  } catch {
    // It has let go of everything already.
  }
}
