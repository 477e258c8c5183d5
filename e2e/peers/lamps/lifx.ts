import type { RemoteInfo } from 'node:dgram';
import { BROADCAST, type Lamp, udpAt } from './lamp.ts';

const PORT = 56_700;
const HEADER = 36;
const types = { getService: 2, stateService: 3, ack: 45, getLight: 101, setColor: 102, stateLight: 107, setPower: 117 };
const colorParts = ['hue', 'saturation', 'brightness', 'kelvin'] as const;

/** By the byte, without the companion's own code. Half an answer comes before each whole one. */
export async function openLifx(ip: string, id: string, label: string): Promise<Lamp> {
  const state = { hue: 21_845, saturation: 40_000, brightness: 65_535, kelvin: 2700, power: 65_535 };
  const heard: number[] = [];
  const [own, everybody] = await Promise.all([udpAt(ip, PORT), udpAt(BROADCAST, PORT)]);

  function hear(packet: Buffer, { address, port }: RemoteInfo): void {
    const answer = (type: number, payload = Buffer.alloc(0)) => {
      const reply = Buffer.concat([packet.subarray(0, HEADER), payload]);
      reply.writeUInt16LE(reply.length, 0);
      reply.write(id, 8, 'hex');
      reply.writeUInt16LE(type, 32);
      own.send(reply, port, address);
    };
    const type = packet.readUInt16LE(32);
    if (type === types.getService) {
      own.send('no packet', port, address);
      answer(types.stateService, Buffer.from([1, PORT & 255, PORT >> 8, 0, 0]));
    }
    if (packet.toString('hex', 8, 14) !== id) return;
    heard.push(type);
    if (type === types.setPower) state.power = packet.readUInt16LE(HEADER);
    if (type === types.setColor) {
      for (const [index, part] of colorParts.entries()) state[part] = packet.readUInt16LE(HEADER + 1 + 2 * index);
    }
    if (packet.readUInt8(22) & 2) answer(types.ack);
    if (type === types.getLight) {
      const light = Buffer.alloc(52);
      for (const [index, part] of colorParts.entries()) light.writeUInt16LE(state[part], 2 * index);
      light.writeUInt16LE(state.power, 10);
      light.write(label, 12);
      answer(types.stateLight, light.subarray(0, 8));
      answer(types.stateLight, light);
    }
  }
  for (const socket of [own, everybody]) socket.on('message', hear);
  return { state, heard };
}
