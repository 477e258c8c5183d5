import { randomBytes } from 'node:crypto';
import type { Socket } from 'node:dgram';
import { setTimeout as wait } from 'node:timers/promises';
import library from 'lifx-lan-client';
import {
  isLocalLightId,
  isPrivateIpv4,
  type LocalSmartState,
  MOST_SMART_LIGHTS,
} from '../../../../app/shared/lighting/smart-lights.ts';
import { asRecord, type Loose } from '../../../../app/shared/record.ts';
import { refuseUnless } from '../../../../app/shared/refusal.ts';
import { within } from '../../../../app/shared/waiting.ts';
import { bindSocket } from '../../network/sockets.ts';
import { withDeadline } from '../deadline.ts';
import { ownName, privateInterfaces } from '../lan.ts';
import { type Driver, type LampAddress, NAME_MS, ROUND_MS, SEARCH_ROUNDS } from './driver.ts';

// Only its codec: its client polls and resends by itself.
const { packet } = library;

const PORT = 56_700;
const FULL = 65_535;
/** A datagram may be lost. A command is repeated only for as long as an operator takes it for the same moment. */
const RESEND_MS = 400;
const TRIES = 5;

const typeOf = (name: string) => packet.typeList.find((type) => type.name === name)?.id;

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
    const light = await overUdp((line) => line.ask({ ip, id }, 'getLight', {}, 'stateLight', signal));
    return { id, ip, name: ownName(light.label), state: stateOf(light) };
  },

  apply: (lamp, { on, brightness }, signal) =>
    overUdp(async (line) => {
      const read = () => line.ask(lamp, 'getLight', {}, 'stateLight', signal);
      const command = (type: string, fields: object) =>
        line.ask(lamp, type, { ...fields, duration: 0, ackRequired: true }, 'acknowledgement', signal);

      // Read now: its colour may have been changed from a phone.
      const { color } = await read();
      const dim = () => command('setColor', { ...asRecord(color), brightness: Math.round(brightness * FULL) });
      const power = () => command('setPower', { level: on ? FULL : 0 });
      // In the order in which the room never sees a level that nobody asked for.
      for (const step of on ? [dim, power] : [power, dim]) await step();
      return stateOf(await read());
    }),
};

const stateOf = ({ power, color }: Loose): LocalSmartState => ({
  on: power !== 0,
  brightness: Number(asRecord(color).brightness) / FULL,
});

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
  /** Never 0: that asks for answers by broadcast. */
  readonly #source = `${randomBytes(3).toString('hex')}01`;
  #sequence = 0;
  #hear: (message: Loose, sender: string) => void = () => {};

  constructor(socket: Socket) {
    this.#socket = socket.on('message', (bytes, { address }) => {
      const message = decode(bytes);
      if (message.source === this.#source) this.#hear(message, address);
    });
  }

  async search(signal: AbortSignal): Promise<LampAddress[]> {
    const found = new Map<string, LampAddress>();
    this.#hear = ({ type, target: id }, ip) => {
      if (type !== typeOf('stateService') || !isLocalLightId(id) || !isPrivateIpv4(ip)) return;
      if (found.size < MOST_SMART_LIGHTS) found.set(id, { id, ip });
    };
    for (let round = 0; round < SEARCH_ROUNDS; round++) {
      for (const { broadcast } of privateInterfaces()) this.#send(broadcast, 'getService', {});
      await wait(ROUND_MS, undefined, { signal });
    }
    return [...found.values()];
  }

  async ask({ ip, id }: LampAddress, type: string, fields: object, reply: string, signal: AbortSignal): Promise<Loose> {
    const sequence = ++this.#sequence;
    const answered = new Promise<Loose>((resolve) => {
      this.#hear = (message, sender) => {
        const isOurs = sender === ip && message.target === id && message.sequence === sequence;
        if (isOurs && message.type === typeOf(reply)) resolve(message);
      };
    });
    for (let tries = 0; tries < TRIES; tries++) {
      signal.throwIfAborted();
      this.#send(ip, type, { ...fields, sequence }, id);
      const answer = await within(RESEND_MS, answered);
      if (answer) return answer;
    }
    throw new Error('No answer');
  }

  #send(ip: string, type: string, fields: object, target?: string): void {
    this.#socket.send(packet.toBuffer(packet.create(type, fields, this.#source, target)), PORT, ip);
  }
}

/** Empty for what is no packet. */
function decode(bytes: Buffer): Loose {
  try {
    return asRecord(packet.toObject(bytes));
  } catch {
    return {};
  }
}
