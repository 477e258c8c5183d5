/*
 * Reads numbers and a kind of failure out of an encoder's log text. `parseEncoderProgress` and
 * `encoderFailureCategory` look only at the end that `logTail` keeps. A counter that the log
 * doesn't show becomes null, so that callers can tell it from a counter that stands at 0.
 */
import { type EncoderOutputStatus, logSigns } from '../../../shared/encoder-api.ts';
import { finiteOrNull, logTail } from './encoder.ts';

/**
 * The last match is the newest. Without one the empty array leaves the group undefined, which
 * `Number` makes NaN and `finiteOrNull` makes null.
 */
const lastMatch = (text: string, field: RegExp) => [...text.matchAll(field)].at(-1) ?? [];
const lastNumber = (text: string, field: RegExp) => finiteOrNull(Number(lastMatch(text, field)[1]));

const SPEED = /speed=\s*([\d.]+)x/g;

/** An encoder that has just begun reports 0. */
export function isBelowRealTime(diagnostic = ''): boolean {
  const speed = lastNumber(diagnostic, SPEED) ?? 0;
  // A log without a speed counts as 0 and is not called slow. 0.84 is slow, 0.85 is not.
  return speed > 0 && speed < 0.85;
}

export type EncoderProgress = ReturnType<typeof parseEncoderProgress>;

/** The counters of an output's newest line of progress. */
export function parseEncoderProgress(status: EncoderOutputStatus | undefined) {
  // Progress lines may be parted by a bare carriage return, so a split on newlines alone would
  // leave them as one.
  const lines = logTail(status?.diagnostic).split(/[\r\n]+/);
  // With no such line the empty text makes every counter null, except `inputBytes`, which comes
  // from the status itself.
  const line = lines.findLast((one) => /^frame=\s*\d+\s/.test(one)) ?? '';
  const [, hours, minutes, seconds] = lastMatch(line, /time=\s*(\d+):(\d+):(\d+(?:\.\d+)?)/g);
  const [, size, unit] = lastMatch(line, /(?:^|\s)L?size=\s*([\d.]+)(KiB|kB)/g);
  // For `time=01:02:03.50` the sum is 3600 + 120 + 3.5 = 3723.5 seconds; `2048KiB` gives 2,097,152
  // bytes, while `2048kB` would give 2,048,000.
  return {
    inputBytes: finiteOrNull(status?.bytesReceived),
    encodedFrames: lastNumber(line, /frame=\s*(\d+)/g),
    encodedMediaSeconds: finiteOrNull(Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds)),
    muxedBytes: finiteOrNull(Number(size) * (unit === 'KiB' ? 1024 : 1000)),
    encodingSpeed: lastNumber(line, SPEED),
    duplicatedFrames: lastNumber(line, /dup=\s*(\d+)/g),
    droppedFrames: lastNumber(line, /drop=\s*(\d+)/g),
  };
}

/**
 * The order matters: the first sign that matches names the failure, even if the log matches later
 * ones too.
 */
const categories = [
  [
    /h264_(nvenc|amf|qsv).*(error|failed|cannot|unsupported)|OpenEncodeSessionEx|MFX_ERR|AMF_NOT_SUPPORTED/i,
    'gpu-encoder-failure',
  ],
  [logSigns.rejected, 'publishing-rejected'],
  [logSigns.tls, 'tls-connection-failure'],
  [logSigns.dns, 'dns-failure'],
  [logSigns.network, 'network-or-output-pipe-failure'],
  [/broken pipe/i, 'network-or-output-pipe-failure'],
] as const;

export type EncoderFailureCategory = (typeof categories)[number][1] | 'not-classified';

export const encoderFailureCategory = (diagnostic: unknown): EncoderFailureCategory =>
  categories.find(([sign]) => sign.test(logTail(diagnostic)))?.[1] ?? 'not-classified';
