/*
 * Holds the connection to one Tuya bulb together with the data points last read from it. `open`
 * connects, reads the points and chooses the profile that translates between points and states.
 * `apply` reads again, sends what the wanted state needs, and reads once more, so that `status`
 * can answer from memory. A failure in either closes the connection for good.
 */
import type { GeeniLight, GeeniLightState, TuyaProfile } from '../../../../app/shared/lighting/smart-lights.ts';
import { asRecord, isRecord, type Loose } from '../../../../app/shared/record.ts';
import { Refusal } from '../../../../app/shared/refusal.ts';
import { withDeadline } from '../deadline.ts';
import { type BulbAccess, Connection } from './connection.ts';
import { capabilitiesOf, type Profile, pointsFor, profileOf, stateOf } from './profiles.ts';

/**
 * Applying a state has this long for both reads and the command together.
 */
const ANSWER_MS = 5000;

/** One bulb, for as long as its connection lasts. After any failure it is offline, until it is connected anew. */
export class Bulb {
  readonly #connection: Connection;
  readonly #profile: Profile;
  #points: Loose;

  /**
   * Private, so that a bulb only comes from `open` and has been read before anyone asks for its
   * status.
   */
  private constructor(connection: Connection, profile: Profile, points: Loose) {
    this.#connection = connection;
    this.#profile = profile;
    this.#points = points;
  }

  /** Reads it, and sets nothing. */
  static async open(access: BulbAccess, profile: TuyaProfile, signal: AbortSignal): Promise<Bulb> {
    const connection = new Connection(access);
    try {
      const points = await withDeadline(ANSWER_MS, signal, () =>
        connection.connect().then(() => readPoints(connection)),
      );
      return new Bulb(connection, profileOf(points, profile), points);
    } catch (problem) {
      // Nobody else holds this connection yet, so it must be closed here, even halfway through the
      // handshake.
      connection.disconnect();
      throw problem instanceof Refusal ? problem : new Refusal('The bulb did not answer to that key and protocol.');
    }
  }

  status(): Pick<GeeniLight, 'connected' | 'state' | 'capabilities'> {
    return {
      connected: this.#connection.isConnected(),
      state: stateOf(this.#profile, this.#points),
      capabilities: capabilitiesOf(this.#profile, this.#points),
    };
  }

  async apply(state: GeeniLightState, wanted: AbortSignal): Promise<void> {
    try {
      await withDeadline(ANSWER_MS, wanted, async (signal) => {
        // A command is only given to a bulb that has just answered.
        this.#points = await readPoints(this.#connection);
        // The points depend on what the bulb has just reported as well as on the wish. If it
        // already holds all these values, nothing is sent, since waiting for a confirmation would
        // run into the deadline.
        const data = pointsFor(this.#profile, this.#points, state);
        // A bulb confirms only what changes.
        if (Object.entries(data).every(([point, value]) => this.#points[point] === value)) return;
        // The read may have ended after the deadline or a disarming. Without this check a command
        // would still go out after the caller was told of the failure.
        signal.throwIfAborted();
        await this.#connection.set({ multiple: true, data });
        this.#points = await readPoints(this.#connection);
      });
    } catch (problem) {
      // A bulb that failed once gets no late command: the connection is gone, and with it whatever
      // was waiting.
      this.close();
      throw problem;
    }
  }

  close(): void {
    this.#connection.disconnect();
  }
}

async function readPoints(connection: Connection): Promise<Loose> {
  const { dps } = asRecord(await connection.get({ schema: true }));
  if (!isRecord(dps)) throw new Error('No data points');
  return dps;
}
