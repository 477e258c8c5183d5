import { randomInt } from 'node:crypto';
import type { Socket } from 'node:dgram';
import { setTimeout as wait } from 'node:timers/promises';
import {
  isLocalLightId,
  isPrivateIpv4,
  type LocalSmartState,
  MOST_SMART_LIGHTS,
} from '../../../../app/shared/lighting/smart-lights.ts';
import { refuseUnless } from '../../../../app/shared/refusal.ts';
import { within } from '../../../../app/shared/waiting.ts';
import { bindSocket } from '../../network/sockets.ts';
import { withDeadline } from '../deadline.ts';
import { ownName, privateInterfaces } from '../lan.ts';
import { type Driver, type LampAddress, NAME_MS, ROUND_MS, SEARCH_ROUNDS } from './driver.ts';
import {
  dimmed,
  type LifxLight,
  type LifxMessage,
  type LifxPacket,
  lightOf,
  packetBytes,
  packetOf,
  switched,
} from './lifx-packet.ts';

const PORT = 56_700;
/** A datagram may be lost. A command is repeated only for as long as an operator takes it for the same moment. */
const RESEND_MS = 400;
const TRIES = 5;

export const lifx: Driver = {
  control: 'Local LIFX control: power and brightness',

  async find(signal) {
    const lamps = await overUdp((line) => line.search(signal));
    const named = lamps.map((lamp) =>
      withDeadline(NAME_MS, signal, (soon) => lifx.read(lamp.ip, lamp.id, soon)).then(
        ({ name }) => ({ ...lamp, name }),
        () => ({ ...lamp, name: '' }),
      ),
    );
    return Promise.all(named);
  },

  async read(ip, id, signal) {
    refuseUnless(id !== undefined, 'A LIFX light is connected from the list of found lights.');
    const light = await overUdp((line) => line.light({ ip, id }, signal));
    return { id, ip, name: ownName(light.label), state: stateOf(light) };
  },

  apply: (lamp, { on, brightness }, signal) =>
    overUdp(async (line) => {
      const command = (message: LifxMessage, payload: Buffer) =>
        line.ask(lamp, message, 'acknowledgement', signal, payload);

      // Read now: its colour may have been changed from a phone.
      const { color } = await line.light(lamp, signal);
      const dim = () => command('setColor', dimmed(color, brightness));
      const power = () => command('setPower', switched(on));
      // In the order in which the room never sees a level that nobody asked for.
      for (const step of on ? [dim, power] : [power, dim]) await step();
      return stateOf(await line.light(lamp, signal));
    }),
};

const stateOf = ({ on, brightness }: LifxLight): LocalSmartState => ({ on, brightness });

async function overUdp<T>(talk: (line: Line) => Promise<T>): Promise<T> {
  const socket = await bindSocket('0.0.0.0');
  try {
    return await talk(new Line(socket));
  } finally {
    socket.close();
  }
}

/** One conversation. Lamps answer to its port, and repeat its source and sequence number. */
class Line {
  readonly #socket: Socket;
  /** Never 0 or 1: those ask for answers by broadcast. */
  readonly #source = randomInt(2, 2 ** 32);
  #sequence = 0;
  #hear: (packet: LifxPacket, sender: string) => void = () => {};

  constructor(socket: Socket) {
    this.#socket = socket.on('message', (bytes, { address }) => {
      const packet = packetOf(bytes);
      if (packet?.source === this.#source) this.#hear(packet, address);
    });
  }

  async search(signal: AbortSignal): Promise<LampAddress[]> {
    const found = new Map<string, LampAddress>();
    this.#hear = ({ message, target: id }, ip) => {
      if (message !== 'stateService' || !isLocalLightId(id) || !isPrivateIpv4(ip)) return;
      if (found.size < MOST_SMART_LIGHTS) found.set(id, { id, ip });
    };
    for (let round = 0; round < SEARCH_ROUNDS; round++) {
      for (const { broadcast } of privateInterfaces()) this.#send(broadcast, 'getService');
      await wait(ROUND_MS, undefined, { signal });
    }
    return [...found.values()];
  }

  async light(lamp: LampAddress, signal: AbortSignal): Promise<LifxLight> {
    return lightOf(await this.ask(lamp, 'getLight', 'stateLight', signal));
  }

  /** Gives the payload of the reply. */
  async ask(
    { ip, id }: LampAddress,
    message: LifxMessage,
    reply: LifxMessage,
    signal: AbortSignal,
    payload?: Buffer,
  ): Promise<Buffer> {
    this.#sequence++;
    const answered = new Promise<Buffer>((resolve) => {
      this.#hear = (heard, sender) => {
        const isOurs = sender === ip && heard.target === id && heard.sequence === this.#sequence;
        if (isOurs && heard.message === reply) resolve(heard.payload);
      };
    });
    for (let tries = 0; tries < TRIES; tries++) {
      signal.throwIfAborted();
      this.#send(ip, message, id, payload);
      const answer = await within(RESEND_MS, answered);
      if (answer) return answer;
    }
    throw new Error('No answer');
  }

  #send(ip: string, message: LifxMessage, target = '', payload: Buffer = Buffer.alloc(0)): void {
    const packet = { message, source: this.#source, sequence: this.#sequence, target, payload };
    this.#socket.send(packetBytes(packet), PORT, ip);
  }
}
