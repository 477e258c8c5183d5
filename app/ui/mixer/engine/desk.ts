/*
 * Keeps one strip for each channel id between a shared routing graph and a master, and brings them
 * in line with a setup whenever applyChannelParams is called. Solo and guests are worked out here
 * for the whole desk and handed to each strip as plain conditions. The routing is updated last,
 * when the map holds exactly the strips of the present channels.
 */
import type { ConnectedGuest } from '../../streaming/model/guests.ts';
import { guestOfSource } from '../model/devices.ts';
import type { MixerState } from '../model/mixer-state.ts';
import { channelRole } from '../model/routing.ts';
import { soloSet } from '../model/signal-flow.ts';
import { ChannelStrip } from './channel-strip.ts';
import type { InsertRack } from './insert-rack.ts';
import { MasterStrip } from './master-strip.ts';
import { RoutingGraph } from './routing-graph.ts';

export type DeskSetup = Pick<MixerState, 'channels' | 'master' | 'routing' | 'eqBypass'>;

/** All that the mixer does to sound, on any context. It knows no device and no timer. */
export class Desk {
  readonly master: MasterStrip;
  readonly routing: RoutingGraph;
  /** The channels that are on MON. */
  readonly monitorSum: GainNode;
  readonly #context: BaseAudioContext;
  readonly #rack: InsertRack;
  readonly #strips = new Map<string, ChannelStrip>();

  constructor(context: BaseAudioContext, rack: InsertRack) {
    this.#context = context;
    this.#rack = rack;
    this.master = new MasterStrip(context, rack);
    this.routing = new RoutingGraph(this.master.input, rack);
    this.monitorSum = new GainNode(context);
  }

  /** By channel id. */
  get strips(): ReadonlyMap<string, ChannelStrip> {
    return this.#strips;
  }

  /** Builds the strips of new channels, closes those of removed ones, and moves whatever differs. */
  applyChannelParams({ channels, master, routing, eqBypass }: DeskSetup, guests: readonly ConnectedGuest[] = []): void {
    const present = new Set(channels.map(({ id }) => id));
    for (const [id, strip] of this.#strips) {
      if (present.has(id)) continue;
      strip.close();
      this.#strips.delete(id);
    }

    const soloed = soloSet(channels, routing);
    for (const channel of channels) {
      const { id } = channel;
      // A strip lives as long as its id stays in the list, so a changed channel moves nodes that
      // are already sounding.
      const strip = this.#strips.get(id) ?? new ChannelStrip(this.#context, channel, this.#rack, this.monitorSum);
      const guestId = guestOfSource(channel.inputSource);
      this.#strips.set(id, strip);
      // A group isn't silenced by someone else's solo. A guest who is missing from the list counts
      // as backstage, so without a list each guest's channel is silent.
      strip.apply(channel, {
        eqBypass: eqBypass[id] ?? false,
        silencedBySolo: soloed !== undefined && !soloed.has(id) && channelRole(routing, id) !== 'group',
        backstage: guestId !== undefined && !guests.some((guest) => guest.id === guestId && guest.live),
      });
    }
    this.master.apply(master);
    this.routing.update(routing, this.#strips);
  }

  close(): void {
    // The routing lets go before the strips it was given are closed.
    this.routing.close();
    for (const strip of this.#strips.values()) strip.close();
    this.#strips.clear();
    this.master.close();
  }
}
