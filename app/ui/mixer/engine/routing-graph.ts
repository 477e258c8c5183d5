/*
 * Turns the routing into delayed, levelled connections between strips, buses and the master. Each
 * update first measures how late every channel leaves its fader, then fits the buses, and then
 * builds the complete map of paths, which Paths compares with the last one. Channels that receive
 * others wait for the slowest of them, so measuring has to follow the receives back to their
 * sources before any delay can be set.
 */
import { refuseUnless } from '../../../shared/refusal.ts';
import { type AudioRouting, channelRole, channelRouteOf, receivesOf, type Send } from '../model/routing.ts';
import { goesToMaster, groupFactor, heardLevel, isInMutedGroup, receiversOf } from '../model/signal-flow.ts';
import type { ChannelStrip } from './channel-strip.ts';
import type { InsertRack } from './insert-rack.ts';
import { LONGEST_DELAY, type Path, Paths } from './paths.ts';

type Strips = ReadonlyMap<string, ChannelStrip>;
type Bus = { readonly input: AudioNode; readonly output: AudioNode };

/**
 * A `pre` send leaves after the strip's pan, ahead of the fader, so moving the fader doesn't
 * change it.
 */
const tapOf = (strip: ChannelStrip, { pre }: Send): AudioNode => (pre ? strip.pan : strip.fader);

/** A group master carries no sound: it neither hears nor is heard. */
function activeReceives(routing: AudioRouting, strips: Strips, channelId: string) {
  if (channelRole(routing, channelId) === 'group') return [];
  return receivesOf(routing, channelId).flatMap(([id, receive]) => {
    const strip = strips.get(id);
    return strip && channelRole(routing, id) !== 'group' ? [{ id, strip, receive }] : [];
  });
}

/** Joins strips and buses to the master. Every path is delayed so that all sound arrives there together. */
export class RoutingGraph {
  /** Seconds, by channel: how long its own input waits for what it receives, and how late it leaves its fader. */
  inputLatencies: ReadonlyMap<string, number> = new Map();
  outputLatencies: ReadonlyMap<string, number> = new Map();
  /** How late everything reaches the master's input. */
  masterLatency = 0;

  readonly #master: AudioNode;
  readonly #rack: InsertRack;
  readonly #buses = new Map<string, Bus>();
  readonly #paths = new Paths();

  constructor(masterInput: AudioNode, rack: InsertRack) {
    this.#master = masterInput;
    this.#rack = rack;
  }

  /** A failure leaves everything as it was. */
  update(routing: AudioRouting, strips: Strips): void {
    // Comes first because it can refuse: nothing has been touched by then. The buses follow, since
    // the paths below look up their nodes.
    this.#measure(routing, strips);
    this.#fitBuses(routing);
    // Say strips leave at 0.02 and 0.05 s and buses take 0.01 and 0.03 s: the master's latency is
    // 0.08. The first strip goes straight to the master with 0.03 + 0.03 of delay. Through the
    // faster bus it waits 0.03, spends 0.01 there and waits 0.02 more. Both ways add up to 0.08.
    const slowestStrip = Math.max(0, ...this.outputLatencies.values());
    const slowestBus = Math.max(0, ...routing.buses.map(({ id }) => this.#rack.latency(id)));
    this.masterLatency = slowestStrip + slowestBus;

    const paths = new Map<string, Path>();
    for (const bus of routing.buses) {
      const from = this.#buses.get(bus.id)?.output;
      const delay = slowestBus - this.#rack.latency(bus.id);
      if (from) paths.set(`bus ${bus.id}`, { from, to: this.#master, level: heardLevel(bus), delay });
    }

    const groupMasters = receiversOf(routing, strips.keys(), 'group');
    const busChannels = receiversOf(routing, strips.keys(), 'bus');
    // Group masters act as remote faders: with a groupFactor of 1, a receive level of 0.5 and a
    // controlLevel of 0.8, the channel plays at 0.4.
    const factorOf = (channelId: string) =>
      (groupMasters.get(channelId) ?? []).reduce(
        (factor, { id, level }) => factor * level * (strips.get(id)?.controlLevel ?? 1),
        groupFactor(routing, channelId),
      );
    const isSilenced = (channelId: string) =>
      strips.get(channelId)?.isOff ||
      isInMutedGroup(routing, channelId) ||
      groupMasters.get(channelId)?.some(({ id }) => strips.get(id)?.isOff);
    /** Before the fader neither it nor a group's fader counts: the musicians' monitor stays as it is. Mute is mute. */
    const levelOf = (channelId: string, { pre }: Send) => (pre ? Number(!isSilenced(channelId)) : factorOf(channelId));
    const leaves = (channelId: string) => this.outputLatencies.get(channelId) ?? 0;

    for (const [id, strip] of strips) {
      const waits = this.inputLatencies.get(id) ?? 0;
      strip.wait.set(waits);
      strip.groupLevel = factorOf(id);
      for (const { id: source, strip: sender, receive } of activeReceives(routing, strips, id)) {
        // Never negative, as `waits` is the largest of the sources' latencies: sources at 0.02 and
        // 0.05 s get 0.03 and 0, and the strip's own input waits 0.05.
        const [level, delay] = [receive.level * levelOf(source, receive), waits - leaves(source)];
        paths.set(`receive ${id} ${source}`, { from: tapOf(sender, receive), to: strip.trim, level, delay });
      }

      const { role, bus, sends } = channelRouteOf(routing, id);
      if (role === 'group') continue;
      const delay = slowestStrip - leaves(id);
      if (goesToMaster(routing, id, busChannels.has(id))) {
        paths.set(`master ${id}`, {
          from: strip.fader,
          to: this.#master,
          level: factorOf(id),
          delay: delay + slowestBus,
        });
      }
      // The channel's main bus is treated as one more send, at full level and after the fader. A
      // bus that doesn't exist is skipped.
      for (const [busId, send] of [[bus, { level: 1, pre: false }] as const, ...Object.entries(sends)]) {
        const to = this.#buses.get(busId)?.input;
        if (!to) continue;
        const level = send.level * levelOf(id, send);
        paths.set(`send ${id} ${busId}`, { from: tapOf(strip, send), to, level, delay });
      }
    }
    // Needs the whole map at once, since a key that is absent has its connection closed.
    this.#paths.set(paths);
  }

  close(): void {
    this.#paths.close();
    for (const id of this.#buses.keys()) this.#rack.detach(id);
    this.#buses.clear();
  }

  #measure(routing: AudioRouting, strips: Strips): void {
    const [inputs, outputs] = [new Map<string, number>(), new Map<string, number>()];
    // Goes depth first and remembers results, so strips may come in any order and each is measured
    // once. A result is stored only after its sources are done, so the receives must not form a
    // loop.
    const leaves = (id: string): number => {
      const known = outputs.get(id);
      if (known !== undefined) return known;
      const waits = Math.max(0, ...activeReceives(routing, strips, id).map((source) => leaves(source.id)));
      refuseUnless(waits <= LONGEST_DELAY, 'Audio route latency exceeds three minutes');
      const late = waits + this.#rack.latency(id);
      inputs.set(id, waits);
      outputs.set(id, late);
      return late;
    };
    for (const id of strips.keys()) leaves(id);
    // Replaced together once every strip is measured, so a refusal halfway keeps the old values.
    this.inputLatencies = inputs;
    this.outputLatencies = outputs;
  }

  #fitBuses({ buses }: AudioRouting): void {
    const { context } = this.#master;
    for (const id of this.#buses.keys()) {
      if (buses.some((bus) => bus.id === id)) continue;
      this.#buses.delete(id);
      this.#rack.detach(id);
    }
    for (const { id } of buses) {
      // A bus that stays keeps its nodes, so Paths sees the same ends and doesn't reconnect them.
      if (this.#buses.has(id)) continue;
      const input = new GainNode(context);
      this.#buses.set(id, { input, output: this.#rack.attach(context, id, input) });
    }
  }
}
