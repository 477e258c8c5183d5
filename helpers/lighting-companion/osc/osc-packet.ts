// Open Sound Control 1.0. Everything in a packet is padded to four bytes.

export type OscMessage = { readonly address: string; readonly values: readonly (string | number)[] };

/** The messages of a packet; those of a bundle are for now, whatever time it names. Throws at one that is broken. */
export function readOscPacket(packet: Buffer): OscMessage[] {
  let offset = 0;
  const take = (length: number): Buffer => {
    if (offset + length > packet.length) throw new RangeError('The packet ends too soon');
    offset += length;
    return packet.subarray(offset - length, offset);
  };
  const text = (): string => {
    const length = packet.indexOf(0, offset) - offset;
    if (length < 0) throw new RangeError('A text has no end');
    return take(4 * (Math.floor(length / 4) + 1)).toString('utf8', 0, length);
  };
  const value = (type: string): string | number => {
    if (type === 's') return text();
    if (type === 'i') return take(4).readInt32BE();
    if (type === 'f') return take(4).readFloatBE();
    if (type === 'd') return take(8).readDoubleBE();
    if (type === 'T' || type === 'F') return Number(type === 'T');
    throw new TypeError('A value is of an unknown type');
  };

  const address = text();
  if (address !== '#bundle') {
    const types = offset < packet.length ? text().slice(1) : '';
    return [{ address, values: [...types].map(value) }];
  }
  take(8);
  const messages: OscMessage[] = [];
  while (offset < packet.length) messages.push(...readOscPacket(take(take(4).readUInt32BE())));
  return messages;
}
