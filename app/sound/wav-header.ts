import { refuseUnless } from '../shared/refusal.ts';

export const SAMPLE_BYTES = 4;
/** The form that every new take has. */
export const HEADER_BYTES = 80;
const PLAIN_HEADER_BYTES = 44;
const LARGEST_SIZE = 0xffff_ffff;
const IEEE_FLOAT = 3;

/**
 * The header of a WAV file of 32-bit floats. The `extended` one keeps room for RF64's sizes in a JUNK chunk: a file that
 * outgrows 4 GiB gets another header, and no sample moves.
 */
export function wavHeader(sampleRate: number, channels: number, frames: number, extended = false): Buffer {
  const frameBytes = channels * SAMPLE_BYTES;
  const dataBytes = frames * frameBytes;
  refuseUnless(Number.isSafeInteger(dataBytes) && dataBytes >= 0, 'Invalid WAV size');
  const header = Buffer.alloc(extended ? HEADER_BYTES : PLAIN_HEADER_BYTES);
  const riffBytes = header.length - 8 + dataBytes;
  const isLarge = riffBytes > LARGEST_SIZE;
  refuseUnless(extended || !isLarge, 'WAV file size limit reached; start another take');

  header.write(isLarge ? 'RF64' : 'RIFF', 0);
  header.writeUInt32LE(isLarge ? LARGEST_SIZE : riffBytes, 4);
  header.write('WAVE', 8);
  if (extended) {
    header.write(isLarge ? 'ds64' : 'JUNK', 12);
    header.writeUInt32LE(28, 16);
  }
  if (isLarge) {
    header.writeBigUInt64LE(BigInt(riffBytes), 20);
    header.writeBigUInt64LE(BigInt(dataBytes), 28);
    header.writeBigUInt64LE(BigInt(frames), 36);
  }
  const rest = header.subarray(-32);
  rest.write('fmt ', 0);
  rest.writeUInt32LE(16, 4);
  rest.writeUInt16LE(IEEE_FLOAT, 8);
  rest.writeUInt16LE(channels, 10);
  rest.writeUInt32LE(sampleRate, 12);
  rest.writeUInt32LE(sampleRate * frameBytes, 16);
  rest.writeUInt16LE(frameBytes, 20);
  rest.writeUInt16LE(8 * SAMPLE_BYTES, 22);
  rest.write('data', 24);
  rest.writeUInt32LE(isLarge ? LARGEST_SIZE : dataBytes, 28);
  return header;
}
