// Streaming ACN, ANSI E1.31: three layers, each led by its flags and length.

import type { DmxFrame } from './wires.ts';

export const SACN_PORT = 5568;

const blank = Buffer.alloc(638);
blank.write('0010', 0, 'hex');
blank.write('ASC-E1.17', 4);
blank.write('726e00000004', 16, 'hex');
blank.write('725800000002', 38, 'hex');
blank.write('Corvellan Halvane', 44);
blank.write('720b02a100000001020100', 115, 'hex');

const STREAM_ENDS = 0x40;

export function sacnPacket({ sourceId, address, priority, sequence, slots }: DmxFrame): Buffer {
  const packet = Buffer.from(blank);
  packet.set(sourceId, 22);
  packet[108] = priority;
  packet[111] = sequence % 256;
  packet.writeUInt16BE(address, 113);
  packet.set(slots, 126);
  return packet;
}

export function sacnEndPacket(frame: DmxFrame): Buffer {
  const packet = sacnPacket(frame);
  packet[112] = STREAM_ENDS;
  return packet;
}
