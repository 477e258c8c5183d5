import { DAY } from '../../../../shared/lighting/timecode.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { demodulateLtcPcm, isLtcSampleRate, LONGEST_LTC_SECONDS, type LtcPcmAnalysis } from './ltc-decoder.ts';

export const LARGEST_LTC_WAV = 16 * 2 ** 20;

export type LtcWavAnalysis = LtcPcmAnalysis & { readonly channels: number; readonly bitsPerSample: number };

const readAscii = (file: DataView, offset: number, count: number): string =>
  String.fromCharCode(...Array.from({ length: count }, (_, place) => file.getUint8(offset + place)));

/** By format code and bits; each gives full scale as 1. */
const sampleReaders = new Map<string, (file: DataView, at: number) => number>([
  ['1/8', (file, at) => (file.getUint8(at) - 128) / 128],
  ['1/16', (file, at) => file.getInt16(at, true) / 2 ** 15],
  ['1/24', (file, at) => (file.getInt8(at + 2) * 2 ** 16 + file.getUint16(at, true)) / 2 ** 23],
  ['1/32', (file, at) => file.getInt32(at, true) / 2 ** 31],
  ['3/32', (file, at) => file.getFloat32(at, true)],
]);

function readFormat(file: DataView, at: number) {
  const [sampleRate, blockSize] = [file.getUint32(at + 4, true), file.getUint16(at + 12, true)];
  refuseUnless(file.getUint32(at + 8, true) === sampleRate * blockSize, 'Invalid WAV byte rate');
  const word = (offset: number) => file.getUint16(at + offset, true);
  return { code: word(0), channels: word(2), sampleRate, blockSize, bitsPerSample: word(14) };
}

function readChunks(file: DataView) {
  let format: ReturnType<typeof readFormat> | undefined;
  let sound: { readonly start: number; readonly size: number } | undefined;
  for (let at = 12; at + 8 <= file.byteLength; ) {
    const [name, size, start] = [readAscii(file, at, 4), file.getUint32(at + 4, true), at + 8];
    refuseUnless(start + size <= file.byteLength, 'Truncated WAV chunk');
    if (name === 'fmt ') {
      refuseUnless(!format && size >= 16, 'Invalid WAV format chunk');
      format = readFormat(file, start);
    } else if (name === 'data') {
      refuseUnless(!sound, 'Duplicate WAV data chunk');
      sound = { start, size };
    }
    at = start + size + (size % 2);
  }
  refuseUnless(
    format !== undefined &&
      sound !== undefined &&
      [1, 2].includes(format.channels) &&
      isLtcSampleRate(format.sampleRate),
    'Unsupported WAV format',
  );
  return { ...format, ...sound };
}

export function analyzeLtcWav(bytes: Uint8Array, rateCode: number): LtcWavAnalysis {
  refuseUnless(bytes.length >= 44 && bytes.length <= LARGEST_LTC_WAV, 'Invalid or excessive LTC WAV file');
  const file = new DataView(bytes.buffer, bytes.byteOffset, bytes.length);
  refuseUnless(
    readAscii(file, 0, 4) === 'RIFF' &&
      readAscii(file, 8, 4) === 'WAVE' &&
      file.getUint32(4, true) + 8 === bytes.length,
    'Invalid RIFF/WAVE container',
  );
  const { code, channels, sampleRate, blockSize, bitsPerSample, start, size } = readChunks(file);
  const read = sampleReaders.get(`${code}/${bitsPerSample}`);
  const width = bitsPerSample / 8;
  refuseUnless(read !== undefined && blockSize === channels * width, 'Unsupported WAV encoding');
  refuseUnless(size % blockSize === 0, 'Incomplete WAV sample frame');
  const count = size / blockSize;
  refuseUnless(count > 0 && count <= sampleRate * LONGEST_LTC_SECONDS, 'Invalid or excessive LTC WAV duration');

  const samples = new Float32Array(count).map((_, index) => {
    const at = start + index * blockSize;
    return channels === 1 ? read(file, at) : (read(file, at) + read(file, at + width)) / 2;
  });
  return { ...demodulateLtcPcm(samples, sampleRate, rateCode), channels, bitsPerSample };
}

/** The positions of a recording's first and last frame, in seconds. */
export type LtcRange = { readonly first: number; readonly last: number };

export type LtcRangePreview =
  | { readonly state: 'disabled' | 'blocked'; readonly reason: string }
  | {
      readonly state: 'ready';
      readonly start: number;
      readonly end: number;
      readonly duration: number;
      /** Whether the playhead is. */
      readonly inside: boolean;
      readonly deltaToStart: number;
    };

/** Where the recording would lie in the composition. It only tells, and moves nothing. */
export function previewLtcRangeMapping(
  enabled: boolean,
  range: LtcRange | null,
  offset: number,
  compositionTime: number,
): LtcRangePreview {
  if (!enabled) return { state: 'disabled', reason: 'Preview off' };
  if (!range || range.first < 0 || range.last < range.first) {
    return { state: 'blocked', reason: 'Analyze a valid LTC WAV first' };
  }
  const [start, end] = [range.first + offset, range.last + offset];
  if (start < 0 || end > DAY) {
    return { state: 'blocked', reason: 'Mapped LTC range is outside the supported composition range' };
  }
  const inside = compositionTime >= start && compositionTime <= end;
  return {
    state: 'ready',
    start,
    end,
    duration: range.last - range.first,
    inside,
    deltaToStart: start - compositionTime,
  };
}
