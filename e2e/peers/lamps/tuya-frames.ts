// A bulb's side of the Tuya protocols 3.3 to 3.5.
import { createCipheriv, createDecipheriv, createHmac, randomBytes } from 'node:crypto';
import { crc32 } from 'node:zlib';

export type Frame = { readonly sequence: number; readonly command: number; readonly payload: Buffer };

export function words(...values: number[]): Buffer {
  const bytes = Buffer.alloc(4 * values.length);
  for (const [index, value] of values.entries()) bytes.writeUInt32BE(value, 4 * index);
  return bytes;
}

export const hmac = (key: Buffer, bytes: Buffer): Buffer => createHmac('sha256', key).update(bytes).digest();

export function ecb(
  key: Buffer,
  bytes: Buffer,
  make: typeof createCipheriv | typeof createDecipheriv = createCipheriv,
) {
  const cipher = make('aes-128-ecb', key, null);
  return Buffer.concat([cipher.update(bytes), cipher.final()]);
}

const isNewest = (bytes: Buffer) => bytes.readUInt32BE() === 0x6699;

/** Of the first frame in them. */
export const lengthOf = (bytes: Buffer): number =>
  isNewest(bytes) ? 22 + bytes.readUInt32BE(14) : 16 + bytes.readUInt32BE(12);

/** Up to 3.4, around a payload that is encrypted already. 3.4 signs with a key. */
export function olderFrame({ sequence, command, payload }: Frame, key?: Buffer): Buffer {
  const signed = Buffer.concat([words(0x55aa, sequence, command, payload.length + (key ? 40 : 12), 0), payload]);
  return Buffer.concat([signed, key ? hmac(key, signed) : words(crc32(signed)), words(0xaa55)]);
}

export function newestFrame({ sequence, command, payload }: Frame, key: Buffer): Buffer {
  const header = Buffer.concat([words(0x6699), Buffer.alloc(2), words(sequence, command, payload.length + 28)]);
  const nonce = randomBytes(12);
  const cipher = createCipheriv('aes-128-gcm', key, nonce).setAAD(header.subarray(4));
  return Buffer.concat([header, nonce, cipher.update(payload), cipher.final(), cipher.getAuthTag(), words(0x9966)]);
}

/** Fails under another key. */
export function readFrame(bytes: Buffer, version: string, key: Buffer): Frame {
  if (isNewest(bytes)) {
    const decipher = createDecipheriv('aes-128-gcm', key, bytes.subarray(18, 30));
    decipher.setAAD(bytes.subarray(4, 18)).setAuthTag(bytes.subarray(-20, -4));
    const payload = Buffer.concat([decipher.update(bytes.subarray(30, -20)), decipher.final()]);
    return { sequence: bytes.readUInt32BE(6), command: bytes.readUInt32BE(10), payload };
  }
  const sealed = bytes.subarray(16, version === '3.4' ? -36 : -8);
  const payload = ecb(key, sealed.subarray(sealed.length % 16), createDecipheriv);
  return { sequence: bytes.readUInt32BE(4), command: bytes.readUInt32BE(8), payload };
}
