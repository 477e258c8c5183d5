import type { ConnectionDevicePrefs } from '../../shell/engine/connection-device-prefs.ts';
import { Signal } from '../../shell/signal.ts';
import type { AudioChannel } from '../model/channel.ts';
import { deviceOfSource } from '../model/devices.ts';
import type { MixerState } from '../model/mixer-state.ts';
import { channelRole } from '../model/routing.ts';
import type { MixerInputRouter } from './input-router.ts';

/** It gives sound; or the operator has closed it; or it is wanted, and isn't there. */
export type InputStanding = 'open' | 'closed' | 'missing';

/** Nothing where a channel has no input, or nobody has asked for it yet. */
export type InputStandings = {
  readonly main?: InputStanding;
  /** By channel id. */
  readonly channels: Readonly<Record<string, InputStanding | undefined>>;
};

/**
 * What the operator wants of the inputs, apart from how they stand. Whatever starts sound asks here: it opens nothing that
 * is open, and nothing that the operator has closed.
 */
export class Inputs {
  readonly standings = new Signal<InputStandings>({ channels: {} });
  readonly #prefs: ConnectionDevicePrefs;
  /** Nothing: since the program was started, nobody has opened or stopped them. */
  #isStopped: boolean | undefined;
  /** Channels whose own device was opened by hand, since all were stopped. */
  readonly #reopened = new Set<string>();

  constructor(prefs: ConnectionDevicePrefs) {
    this.#prefs = prefs;
  }

  /** Only the operator opens the main input again. A new start of the program leaves that to whatever needs it. */
  get isStopped(): boolean {
    return this.#isStopped === true;
  }

  /** The main input is wanted, and so are those that channels chose for themselves. */
  open(deviceId: string): void {
    this.#prefs.remember('audio', deviceId);
    this.#isStopped = false;
  }

  stop(): void {
    this.#prefs.remember('audio', this.#prefs.get('audio').deviceId, false);
    this.#isStopped = true;
    this.#reopened.clear();
  }

  /** A recalled setup has closed them, and no hand: whatever needs them may open them. */
  release(): void {
    this.#isStopped = undefined;
  }

  /** A driver that failed may hang the next time too: that is for the operator to try. */
  giveUp(deviceId: string): void {
    this.#prefs.remember('audio', deviceId, false);
  }

  /** By hand: its device alone. */
  openChannel(id: string): void {
    this.#reopened.add(id);
  }

  mayOpenChannel(id: string): boolean {
    return this.#reopened.has(id) || !(this.#isStopped ?? this.#prefs.isAtRest('audio'));
  }

  look({ channels, routing }: MixerState, router: MixerInputRouter | undefined): void {
    const isAlive = (key: string) => router?.get(key)?.alive === true;
    const mainOf = (): InputStanding | undefined => {
      if (isAlive('primary')) return 'open';
      if (this.isStopped) return 'closed';
      return router?.get('primary') || this.#prefs.get('audio').enabled ? 'missing' : undefined;
    };
    const main = mainOf();
    const standingOf = ({ id, armed, inputSource }: AudioChannel): InputStanding | undefined => {
      if (!armed || inputSource === 'none' || channelRole(routing, id) !== 'track') return undefined;
      if (inputSource === 'primary') return main;
      if (isAlive(inputSource)) return 'open';
      if (deviceOfSource(inputSource) !== undefined && !this.mayOpenChannel(id)) return 'closed';
      return router && 'missing';
    };
    const standings = channels.map((channel) => [channel.id, standingOf(channel)] as const);
    this.standings.change({ main, channels: Object.fromEntries(standings) });
  }
}
