/** How DMX goes over the network. What a protocol's packets look like, the companion knows (`network/wires.ts`). */
type DmxProtocolRow = {
  readonly name: string;
  /** What a universe is called on the wire. */
  readonly addressName: string;
  readonly addresses: { readonly min: number; readonly max: number };
};

export const dmxProtocols = {
  sacn: { name: 'sACN', addressName: 'sACN universe', addresses: { min: 1, max: 63_999 } },
  artnet: { name: 'Art-Net', addressName: 'Art-Net address', addresses: { min: 0, max: 32_767 } },
} as const satisfies Readonly<Record<string, DmxProtocolRow>>;

export type DmxProtocol = keyof typeof dmxProtocols;

export const isDmxProtocol = (value: unknown): value is DmxProtocol =>
  typeof value === 'string' && Object.hasOwn(dmxProtocols, value);
