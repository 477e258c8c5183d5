import type { Socket } from 'node:dgram';
import { setTimeout as wait } from 'node:timers/promises';
import type { DmxRoute } from '../../../app/shared/lighting/companion-status.ts';
import type { Universes } from '../../../app/shared/lighting/dmx.ts';
import { TICK_MS } from '../../../app/shared/lighting/lighting-engine.ts';
import { within } from '../../../app/shared/waiting.ts';
import { LAST_FRAMES, slotsOf } from '../frames.ts';
import { bindSocket, codeOf, isLoopback, LOOPBACK_BROADCAST } from './sockets.ts';
import { type DmxFrame, dmxWires } from './wires.ts';

type Surroundings = {
  /** This companion hears what comes to the port. */
  readonly holdsPort: (port: number) => boolean;
  readonly failed: (text: string) => void;
};

type Stream = { readonly route: DmxRoute; readonly socket: Socket };

/** A socket whose destination doesn't answer on the link fills up. Old frames must not pile up behind it. */
const MOST_WAITING = 64;
const PATIENCE_MS = 200;

/** Sends each route's universe in its protocol, from a socket of its own on the route's interface. */
export class NetworkOutput {
  /** Packets. */
  sent = 0;
  readonly #around: Surroundings;
  /** By route, and kept from one arming to the next: a receiver drops a number that it has just heard. */
  readonly #sequences = new WeakMap<DmxRoute, number>();
  #sourceId: Uint8Array = new Uint8Array();
  #streams: Stream[] = [];

  constructor(around: Surroundings) {
    this.#around = around;
  }

  /** Serves those routes whose interface is there. Called again, it takes up and gives up what has changed. */
  async open(routes: readonly DmxRoute[], interfaces: readonly string[], sourceId: Uint8Array): Promise<void> {
    this.#sourceId = sourceId;
    const usable = routes.filter((route) => interfaces.includes(route.interface));
    for (const { socket } of this.#streams.filter(({ route }) => !usable.includes(route))) socket.close();
    this.#streams = this.#streams.filter(({ route }) => usable.includes(route));
    for (const route of usable.filter((one) => !this.#streams.some((stream) => stream.route === one))) {
      try {
        const socket = await bindSocket(route.interface);
        this.#streams.push({ route, socket });
        socket.setMulticastInterface(route.interface);
      } catch (problem) {
        this.#around.failed(`The interface ${route.interface} can’t be used (${codeOf(problem)})`);
      }
    }
  }

  async send(universes: Universes): Promise<void> {
    const free = this.#streams.filter(({ socket }) => socket.getSendQueueCount() < MOST_WAITING);
    await Promise.all(free.map((stream) => this.#send(stream, universes)));
  }

  /** On this frame. */
  async end(universes: Universes): Promise<void> {
    for (let count = 0; count < LAST_FRAMES; count++) {
      for (const stream of this.#streams) void this.#send(stream, universes);
      await wait(TICK_MS);
    }
    const ends = this.#streams.flatMap((stream) => {
      const { endPacket } = dmxWires[stream.route.protocol];
      return endPacket ? Array.from({ length: LAST_FRAMES }, () => this.#send(stream, universes, endPacket)) : [];
    });
    await within(PATIENCE_MS, Promise.all(ends));
    this.#close();
  }

  #send(
    { route, socket }: Stream,
    universes: Universes,
    packetOf: (frame: DmxFrame) => Buffer = dmxWires[route.protocol].packet,
  ): Promise<void> {
    const { address, priority, destination } = route;
    const { port } = dmxWires[route.protocol];
    const slots = slotsOf(universes, route.universe);
    const sequence = this.#sequences.get(route) ?? 0;
    this.#sequences.set(route, sequence + 1);
    const packet = packetOf({ sourceId: this.#sourceId, address, priority, sequence, slots });
    const isSwallowed = isLoopback(destination) && this.#around.holdsPort(port);
    return new Promise((resolve) =>
      socket.send(packet, port, isSwallowed ? LOOPBACK_BROADCAST : destination, (problem) => {
        if (problem)
          this.#around.failed(`DMX can’t be sent from ${route.interface} to ${destination} (${codeOf(problem)})`);
        else this.sent++;
        resolve();
      }),
    );
  }

  #close(): void {
    for (const { socket } of this.#streams.splice(0)) socket.close();
  }
}
