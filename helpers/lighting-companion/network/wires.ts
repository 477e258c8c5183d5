import type { DmxProtocol } from '../../../app/shared/lighting/dmx-protocols.ts';
import { ARTNET_PORT, artDmxPacket } from './artnet.ts';
import { SACN_PORT, sacnEndPacket, sacnPacket } from './sacn.ts';

/** One universe at one moment. Each protocol takes of it what it has a place for. */
export type DmxFrame = {
  /** 16 bytes, by which receivers tell one sender from another. */
  readonly sourceId: Uint8Array;
  readonly address: number;
  readonly priority: number;
  /** Counts up without end. */
  readonly sequence: number;
  readonly slots: Uint8Array;
};

export type DmxWire = {
  readonly port: number;
  readonly packet: (frame: DmxFrame) => Buffer;
  /** Receivers let go of the stream at once. Absent where a protocol knows no end. */
  readonly endPacket?: (frame: DmxFrame) => Buffer;
};

export const dmxWires: { readonly [protocol in DmxProtocol]: DmxWire } = {
  sacn: { port: SACN_PORT, packet: sacnPacket, endPacket: sacnEndPacket },
  artnet: { port: ARTNET_PORT, packet: artDmxPacket },
};
