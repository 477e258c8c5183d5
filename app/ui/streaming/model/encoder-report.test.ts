/*
 * Follows the encoder report from raw log text to its counters and hints, then checks how single
 * log lines are classified and told. `sample` makes one status and `report` puts two of them,
 * earlier and later, into `buildEncoderReport` with a single destination enabled. The word
 * `secret` is planted wherever text could leak through, so one search of the finished report shows
 * whether any did.
 */
import { expect, test } from 'vitest';
import { type EncoderOutputStatus, encoderFailureMessage } from '../../../shared/encoder-api.ts';
import { defaultStreamDestinations } from './default-destinations.ts';
import { encoderFailureCategory } from './encoder-progress.ts';
import { buildEncoderReport } from './encoder-report.ts';
import { defaultStreamingSettings } from './streaming-settings.ts';

const id = 'stream-twitch';

/**
 * The log holds an older progress line before the newest, parted by a carriage return, so the
 * right frame count proves that the last line was taken.
 */
const sample = (frames: number, bytesReceived: number, running = true): EncoderOutputStatus => ({
  id,
  running,
  bytesReceived,
  videoEncoder: 'secret',
  diagnostic: `secret\rframe= 1 fps=1\rframe= ${frames} fps=30 Lsize= 2048KiB time=01:02:03.50 dup=3 speed=1.01x\n`,
});

/**
 * An undefined sample leaves out the whole reply, as when the helper didn't answer, and not just
 * this output.
 */
function report(first: EncoderOutputStatus | undefined, second: EncoderOutputStatus | undefined, intervalMs = 3000) {
  const diagnostics = { id, pendingChunks: 1, retries: 0, failed: false, busy: false, softwareFallback: false };
  return buildEncoderReport({
    createdAt: '',
    build: '',
    logicalProcessors: 8,
    desktopVersion: 'secret 1.0.0',
    settings: { ...defaultStreamingSettings, recordingPath: 'secret' },
    destinations: defaultStreamDestinations.map((one) => ({ ...one, enabled: one.id === id, streamKey: 'secret' })),
    health: { encoderVersion: 'a secret' },
    previousStatus: first && { outputs: [first] },
    status: second && { outputs: [second] },
    intervalMs,
    browserOutputs: [{ ...diagnostics, recorderState: 'recording', lastChunkAgeMs: 0 }],
    renderer: { visibility: 'visible', focused: true, canvasWidth: 1920, canvasHeight: 1080 },
  });
}

test('a report holds the counters of the enabled destinations, and nothing that was typed or logged', () => {
  const built = report(sample(10, 100), sample(100, 500));
  // The changes are 500 - 100 = 400 bytes and 100 - 10 = 90 frames. `droppedFrames` is null
  // because the log line has no `drop=` field.
  expect(built.outputs).toMatchObject([
    {
      output: 1,
      platform: 'other',
      encodedMediaSeconds: 3723.5,
      muxedBytes: 2_097_152,
      duplicatedFrames: 3,
      droppedFrames: null,
      change: { inputBytes: 400, encodedFrames: 90 },
      browser: { pendingChunks: 1 },
    },
  ]);
  // `twitch` is searched for because it stands in the destination's id and is its platform, which
  // the report gives as `other`.
  expect(JSON.stringify(built)).not.toMatch(/secret|twitch|rtmp/i);
});

// The cases follow the order of the checks. 1999 is one millisecond short of the least interval.
// Frames that fall from 9 to 2 count as a restart although the bytes grew, and one more frame is
// progress even when the bytes stand still.
test.each([
  ['helper-unreachable', sample(1, 1), undefined, 3000],
  ['native-output-stopped', sample(1, 1), sample(2, 2, false), 3000],
  ['comparison-unavailable', undefined, sample(2, 2), 3000],
  ['comparison-unavailable', sample(1, 1), sample(2, 2), 1999],
  ['counters-reset-or-output-restarted', sample(9, 1), sample(2, 2), 3000],
  ['native-progress-observed', sample(1, 1), sample(2, 1), 3000],
  ['input-advancing-output-not-advancing', sample(1, 1), sample(1, 2), 3000],
  ['no-new-input-or-native-progress', sample(1, 1), sample(1, 1), 3000],
])('its hint is %s, case %#', (hint, first, second, interval) => {
  expect(report(first, second, interval).outputs[0]?.progressHint).toBe(hint);
});

// Category and message are read from the same line but needn't be equally exact: an unknown
// encoder has a message of its own, yet no category.
test.each([
  ['Server error: Already publishing', 'publishing-rejected', 'destination rejected publishing'],
  ['Failed to resolve hostname a.test', 'dns-failure', 'server name could not be resolved'],
  ['Error writing trailer: Broken pipe', 'network-or-output-pipe-failure', 'the server ended the connection;'],
  ['MFX_ERR_UNSUPPORTED', 'gpu-encoder-failure', 'encoder stopped;'],
  ["Unknown encoder 'libx264'", 'not-classified', 'encoder component unavailable'],
])('“%s” is %s', (log, category, told) => {
  expect(encoderFailureCategory(log)).toBe(category);
  expect(encoderFailureMessage(log)).toContain(told);
});
