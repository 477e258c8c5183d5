import type { ArtNetNode, ArtTimecodeStatus } from '../../../app/shared/lighting/companion-status.ts';
import { timecodeRate, timecodeToSeconds } from '../../../app/shared/lighting/timecode.ts';
import type { DmxFrame } from './wires.ts';

export const ARTNET_PORT = 6454;

const SIGN = 'Art-Net\0';
const PROTOCOL_VERSION = 14;
const opcodes = { poll: 0x2000, pollReply: 0x2100, dmx: 0x5000, timecode: 0x9700 };

function packetOf(opcode: number, length: number): Buffer {
  const packet = Buffer.alloc(length);
  packet.write(SIGN);
  packet.writeUInt16LE(opcode, 8);
  packet.writeUInt16BE(PROTOCOL_VERSION, 10);
  return packet;
}

const isPacket = (packet: Buffer, opcode: number, shortest: number): boolean =>
  packet.length >= shortest && packet.toString('latin1', 0, 8) === SIGN && packet.readUInt16LE(8) === opcode;

export function artDmxPacket({ address, sequence, slots }: DmxFrame): Buffer {
  const packet = packetOf(opcodes.dmx, 18 + slots.length);
  // 0 would say that packets aren't counted.
  packet[12] = (sequence % 255) + 1;
  packet.writeUInt16LE(address, 14);
  packet.writeUInt16BE(slots.length, 16);
  packet.set(slots, 18);
  return packet;
}

export const artPollPacket = (): Buffer => packetOf(opcodes.poll, 14);

export function readArtPollReply(packet: Buffer): ArtNetNode | undefined {
  if (!isPacket(packet, opcodes.pollReply, 194)) return undefined;
  const subnet = ((packet.readUInt8(18) & 0x7f) << 8) | ((packet.readUInt8(19) & 0x0f) << 4);
  return {
    ip: packet.subarray(10, 14).join('.'),
    port: packet.readUInt16LE(14),
    version: packet.readUInt16BE(16),
    outputs: [0, 1, 2, 3]
      .filter((port) => packet.readUInt8(174 + port) & 0x80)
      .map((port) => subnet | (packet.readUInt8(190 + port) & 0x0f)),
    shortName: packet.toString('latin1', 26, 44).replace(/\0.*/s, '').trim(),
    oem: packet.readUInt16BE(20),
  };
}

/** Nothing for a label that no clock shows. */
export function readArtTimecode(packet: Buffer): Omit<ArtTimecodeStatus, 'locked'> | undefined {
  if (!isPacket(packet, opcodes.timecode, 19)) return undefined;
  const [frames = 0, seconds = 0, minutes = 0, hours = 0, code = 0] = packet.subarray(14);
  try {
    const { drop, exact } = timecodeRate(code);
    const position = timecodeToSeconds(hours, minutes, seconds, frames, code);
    return { hours, minutes, seconds, frames, drop, exact, position };
  } catch {
    return undefined;
  }
}
