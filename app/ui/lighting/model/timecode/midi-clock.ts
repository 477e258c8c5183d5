export type MidiClockStatus = {
  readonly command?: 'start' | 'continue' | 'stop';
  readonly ticks: number;
  readonly clock: 'idle' | 'acquiring' | 'locked' | 'lost';
  /** To one decimal. It stays when the clock is lost. */
  readonly bpm?: number;
};

const TICK = 0xf8;
const TICKS_A_BEAT = 24;
const TIMEOUT_MS = 1000;

const commands = new Map<number, MidiClockStatus['command']>([
  [0xfa, 'start'],
  [0xfb, 'continue'],
  [0xfc, 'stop'],
]);

/** Tells the tempo of a MIDI clock, from 10 to 500 BPM. Times are milliseconds of the caller's clock. */
export class MidiClockFollower {
  #command: MidiClockStatus['command'];
  #lastTick: number | undefined;
  /** Those of the last beat. */
  #intervals: readonly number[] = [];
  #ticks = 0;

  push(bytes: readonly number[], now: number): MidiClockStatus {
    for (const byte of bytes.length <= 256 ? bytes : []) {
      this.#command = commands.get(byte) ?? this.#command;
      if (byte !== TICK) continue;
      const interval = now - (this.#lastTick ?? now);
      this.#intervals = interval >= 5 && interval <= 250 ? [...this.#intervals, interval].slice(-TICKS_A_BEAT) : [];
      this.#lastTick = now;
      this.#ticks += 1;
    }
    return this.status(now);
  }

  status(now: number): MidiClockStatus {
    const heard = { command: this.#command, ticks: this.#ticks };
    if (this.#lastTick === undefined) return { ...heard, clock: 'idle' };
    const bpm = this.#tempo();
    const running = bpm === undefined ? 'acquiring' : 'locked';
    return { ...heard, bpm, clock: now - this.#lastTick <= TIMEOUT_MS ? running : 'lost' };
  }

  /** By the median, so that one late tick doesn't move it. */
  #tempo(): number | undefined {
    if (this.#intervals.length < TICKS_A_BEAT) return undefined;
    const [below = 0, above = 0] = this.#intervals.toSorted((a, b) => a - b).slice(TICKS_A_BEAT / 2 - 1);
    return Math.round(600_000 / (((below + above) / 2) * TICKS_A_BEAT)) / 10;
  }
}
