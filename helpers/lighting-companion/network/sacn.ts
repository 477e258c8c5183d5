// Streaming ACN, ANSI E1.31: three layers, each led by its flags and length.

export const SACN_PORT = 5568;

export type SacnFrame = {
  /** 16 bytes, by which receivers tell one sender from another. */
  readonly sourceId: Uint8Array;
  readonly universe: number;
  readonly priority: number;
  readonly sequence: number;
  /** The stream ends: receivers let go of it at once. */
  readonly last: boolean;
  readonly slots: Uint8Array;
};

const blank = Buffer.alloc(638);
blank.write('0010', 0, 'hex');
blank.write('ASC-E1.17', 4);
blank.write('726e00000004', 16, 'hex');
blank.write('725800000002', 38, 'hex');
blank.write('Corvellan Halvane', 44);
blank.write('720b02a100000001020100', 115, 'hex');

export function sacnPacket({ sourceId, universe, priority, sequence, last, slots }: SacnFrame): Buffer {
  const packet = Buffer.from(blank);
  packet.set(sourceId, 22);
  packet[108] = priority;
  packet[111] = sequence % 256;
  packet[112] = last ? 0x40 : 0;
  packet.writeUInt16BE(universe, 113);
  packet.set(slots, 126);
  return packet;
}
