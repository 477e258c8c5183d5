// The messages of the LIFX LAN protocol that finding and dimming a lamp takes. Its numbers are little-endian.

const HEADER = 36;
/** The protocol's own number is 1024. The bits above it say that there is a target, and whether it is every lamp. */
const [TO_ONE, TO_ALL] = [0x1400, 0x3400];
const ACKNOWLEDGE = 2;

/** Each by its number, and the least that follows the header. */
export const lifxMessages = {
  getService: { type: 2, length: 0 },
  stateService: { type: 3, length: 5 },
  acknowledgement: { type: 45, length: 0 },
  getLight: { type: 101, length: 0 },
  setColor: { type: 102, length: 13 },
  stateLight: { type: 107, length: 52 },
  setPower: { type: 117, length: 6 },
} as const;

export type LifxMessage = keyof typeof lifxMessages;

export type LifxPacket = {
  readonly message: LifxMessage;
  /** Who asks. A lamp repeats it in its answer, and the sequence number. */
  readonly source: number;
  readonly sequence: number;
  /** The id of a lamp. Empty for all of them. */
  readonly target: string;
  readonly payload: Buffer;
};

export function packetBytes({ message, source, sequence, target, payload }: LifxPacket): Buffer {
  const header = Buffer.alloc(HEADER);
  header.writeUInt16LE(HEADER + payload.length, 0);
  header.writeUInt16LE(target ? TO_ONE : TO_ALL, 2);
  header.writeUInt32LE(source, 4);
  header.write(target, 8, 'hex');
  // What changes a lamp has a payload. Questions are answered anyhow.
  header.writeUInt8(payload.length > 0 ? ACKNOWLEDGE : 0, 22);
  header.writeUInt8(sequence, 23);
  header.writeUInt16LE(lifxMessages[message].type, 32);
  return Buffer.concat([header, payload]);
}

/** Nothing for what is no packet, or none that is used here. */
export function packetOf(bytes: Buffer): LifxPacket | undefined {
  if (bytes.length < HEADER || bytes.readUInt16LE(0) !== bytes.length) return;
  const type = bytes.readUInt16LE(32);
  const payload = bytes.subarray(HEADER);
  const message = names.find((name) => lifxMessages[name].type === type);
  if (!message || payload.length < lifxMessages[message].length) return;
  return {
    message,
    source: bytes.readUInt32LE(4),
    sequence: bytes.readUInt8(23),
    target: bytes.toString('hex', 8, 14),
    payload,
  };
}

const names = Object.keys(lifxMessages) as LifxMessage[];

const FULL = 65_535;

export type LifxLight = {
  /** Hue, saturation, brightness and kelvin, two bytes each: a lamp wants them back as it told them. */
  readonly color: Buffer;
  /** From 0 to 1. */
  readonly brightness: number;
  readonly on: boolean;
  readonly label: string;
};

/** Of a `stateLight`. */
export const lightOf = (payload: Buffer): LifxLight => ({
  color: payload.subarray(0, 8),
  brightness: payload.readUInt16LE(4) / FULL,
  on: payload.readUInt16LE(10) !== 0,
  label: payload.toString('utf8', 12, 44),
});

/** For `setColor`: at once, with the lamp's own colour. */
export function dimmed(color: Buffer, brightness: number): Buffer {
  const payload = Buffer.alloc(lifxMessages.setColor.length);
  color.copy(payload, 1);
  payload.writeUInt16LE(Math.round(brightness * FULL), 5);
  return payload;
}

/** For `setPower`: at once. */
export function switched(on: boolean): Buffer {
  const payload = Buffer.alloc(lifxMessages.setPower.length);
  payload.writeUInt16LE(on ? FULL : 0, 0);
  return payload;
}
