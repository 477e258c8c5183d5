/*
 * Builds a support report from two status samples, the settings, the destinations and the
 * browser's own diagnostics. `buildEncoderReport` fills the common part and calls `outputReport`
 * for each enabled destination. That parses both samples, lets `changeBetween` subtract the older
 * counters from the newer, and lets `hintOf` sum up the result in a word. Version, platform and
 * encoder names pass only if they fit a pattern or a list, and a running number takes the place of
 * the destination's id.
 */
import { isOneOf, isTextLike } from '../../../shared/check.ts';
import type { EncoderHealthReply, EncoderStatusReply } from '../../../shared/encoder-api.ts';
import type { EncoderDestinationDiagnostics } from './delivery.ts';
import type { StreamDestination } from './destination.ts';
import { finiteOrNull } from './encoder.ts';
import { type EncoderProgress, encoderFailureCategory, parseEncoderProgress } from './encoder-progress.ts';
import type { StreamingSettings } from './streaming-settings.ts';

const NOTE =
  'Input bytes, encoded frames and muxed bytes do not establish platform reception or prove that video pixels are moving. Progress hints describe only this local sampling interval. This report excludes raw logs, destination URLs, stream keys, IDs, device names, accounts and media.';

/** Milliseconds. Between closer samples, standing counters prove nothing. */
const LEAST_INTERVAL = 2000;

export type ReportFindings = {
  /**
   * Copied as it comes, like `build` and `renderer`, so a caller must put no typed text there.
   */
  readonly createdAt: string;
  readonly build: string;
  readonly logicalProcessors: number | undefined;
  readonly desktopVersion: unknown;
  readonly settings: StreamingSettings;
  readonly destinations: readonly StreamDestination[];
  /** Each is absent when the helper didn't answer. */
  readonly health: EncoderHealthReply | undefined;
  /**
   * The earlier sample; `intervalMs` is the time from it to `status`.
   */
  readonly previousStatus: EncoderStatusReply | undefined;
  readonly status: EncoderStatusReply | undefined;
  readonly intervalMs: number;
  readonly browserOutputs: readonly EncoderDestinationDiagnostics[];
  readonly renderer: {
    readonly visibility: string;
    readonly focused: boolean;
    readonly canvasWidth: number | null;
    readonly canvasHeight: number | null;
  };
};

/**
 * The lookahead limits the whole text to 80 characters. `1.2.3-beta.1` passes; `secret 1.0.0` does
 * not, and is reported as null.
 */
const isDesktopVersion = isTextLike(/^(?=.{1,80}$)\d+\.\d+\.\d+(?:-[a-zA-Z0-9.-]+)?$/);
const isEncoderVersion = isTextLike(/^[\w.-]{1,40}$/);
/**
 * A platform that is not listed, such as `twitch`, is reported as `other`.
 */
const isReportedPlatform = isOneOf(['facebook', 'youtube', 'tiktok', 'custom']);
const isVideoEncoder = isOneOf(['h264_nvenc', 'h264_amf', 'h264_qsv', 'libx264']);

/** For whoever gives support. It holds only numbers and words from our own lists, so no key can slip in. */
export function buildEncoderReport(findings: ReportFindings) {
  const { createdAt, build, desktopVersion, health, settings } = findings;
  return {
    schema: 2,
    createdAt,
    build,
    logicalProcessors: finiteOrNull(findings.logicalProcessors),
    desktopVersion: isDesktopVersion(desktopVersion) ? desktopVersion : null,
    encoderVersion: isEncoderVersion(health?.encoderVersion) ? health.encoderVersion : null,
    encoderReady: health?.encoderReady === true,
    statusReachable: findings.status !== undefined,
    sampleIntervalMs: findings.intervalMs,
    renderer: findings.renderer,
    settings: {
      videoKbps: settings.videoBitrate,
      audioKbps: settings.audioBitrate,
      fps: settings.fps,
      hardwareAcceleration: settings.hardwareAcceleration,
      preset: settings.encoderPreset,
      automaticRecording: settings.autoRecord,
      recordingMode: settings.recordingMode,
    },
    outputs: findings.destinations
      .filter(({ enabled }) => enabled)
      .map((destination, at) => ({ output: at + 1, ...outputReport(destination, findings) })),
    note: NOTE,
  };
}

function outputReport({ id, platform, resolution, bitrate }: StreamDestination, findings: ReportFindings) {
  // The order is earlier, then later. A missing reply and a reply without this output both give
  // undefined, which parses to counters that are all null.
  const [first, second] = [findings.previousStatus, findings.status].map((sample) =>
    sample?.outputs?.find((output) => output.id === id),
  );
  const progress = parseEncoderProgress(second);
  const change = changeBetween(parseEncoderProgress(first), progress);
  // An output that the reply doesn't list counts as stopped. Only when the whole reply is missing
  // is the hint `helper-unreachable`.
  const running = second?.running === true;
  const canCompare = first !== undefined && findings.intervalMs >= LEAST_INTERVAL;
  // Drops the id, which would otherwise reach the report along with the other diagnostics.
  const browser = findings.browserOutputs.filter((output) => output.id === id).map(({ id: _, ...told }) => told);
  return {
    platform: isReportedPlatform(platform) ? platform : 'other',
    resolution,
    videoKbps: bitrate,
    running,
    ...progress,
    videoEncoder: isVideoEncoder(second?.videoEncoder) ? second.videoEncoder : null,
    exitCode: finiteOrNull(second?.exitCode),
    failureCategory: encoderFailureCategory(second?.diagnostic),
    progressHint: findings.status ? hintOf(running, canCompare, change) : 'helper-unreachable',
    change,
    browser: browser[0] ?? null,
  };
}

/** `null` when a counter has gone back. */
function changeBetween(before: EncoderProgress, after: EncoderProgress) {
  // A counter missing from either sample becomes NaN and then null, not 0: unknown growth must not
  // look like a standstill.
  const growth = (counter: keyof EncoderProgress) =>
    finiteOrNull((after[counter] ?? Number.NaN) - (before[counter] ?? Number.NaN));
  const change = {
    inputBytes: growth('inputBytes'),
    encodedFrames: growth('encodedFrames'),
    encodedMediaSeconds: growth('encodedMediaSeconds'),
    muxedBytes: growth('muxedBytes'),
  };
  // One falling counter voids all four, since after a restart the other differences compare two
  // separate runs. Null growth doesn't count as falling.
  return Object.values(change).some((grown) => grown !== null && grown < 0) ? null : change;
}

/**
 * Each check relies on those before it: the counters mean something only for a running output,
 * with samples far enough apart and no reset between them.
 */
function hintOf(running: boolean, canCompare: boolean, change: ReturnType<typeof changeBetween>) {
  if (!running) return 'native-output-stopped';
  if (!canCompare) return 'comparison-unavailable';
  if (!change) return 'counters-reset-or-output-restarted';
  // Growth can't be negative here, as that made `change` null. Both 0 and null fall through, and
  // the next line sorts out the null.
  if (change.encodedFrames) return 'native-progress-observed';
  // Without this, a missing input counter would pass for one that stands still, as `null > 0` is
  // false.
  if (change.encodedFrames === null || change.inputBytes === null) return 'comparison-unavailable';
  return change.inputBytes > 0 ? 'input-advancing-output-not-advancing' : 'no-new-input-or-native-progress';
}
