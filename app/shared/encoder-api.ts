// What passes between the console and the encoder helper.

export const encoderResolutions = ['720p', '1080p', '1440p', '4k'] as const;

/** One destination, as the helper sees it. */
export type EncoderOutput = {
  readonly id: string;
  readonly name: string;
  readonly resolution: (typeof encoderResolutions)[number];
  /** kbit/s. */
  readonly videoBitrate: number;
  /** Secret: it ends with the stream key. */
  readonly rtmpUrl: string;
};

export const encoderOutputId = /^[a-zA-Z0-9_-]{1,120}$/;

/** Names the output that a slice belongs to. A slice without it is for all of them. */
export const DESTINATION_HEADER = 'X-Corvellan-Destination';

/** Takes a recording as its body, and answers with the finished file. */
export const FINISH_RECORDING_PATH = '/recording/finish';
/** On the host's answer to a recording that it has kept as it came: whole, without length or index. */
export const UNFINISHED_HEADER = 'X-Corvellan-Unfinished';

export type EncoderHealthReply = {
  readonly ok?: boolean;
  /** Absent counts as ready. */
  readonly encoderReady?: boolean;
  readonly encoderError?: string;
  /** Absent in a helper that is too old to stream. */
  readonly encoderVersion?: string;
  /** Outputs can be started and stopped one by one. */
  readonly dynamicOutputs?: boolean;
  /** WebM is taken in any case. */
  readonly inputContainers?: readonly string[];
};

export type EncoderSliceReply = {
  /** False while no server has let the output in: it holds what it has taken. Absent in an older helper. */
  readonly isAdmitted?: boolean;
};

export type EncoderOutputStatus = {
  readonly id?: string;
  readonly name?: string;
  readonly running?: boolean;
  readonly bytesReceived?: number;
  /** The end of its log: errors, and a line of progress. */
  readonly diagnostic?: string;
  readonly videoEncoder?: string;
  readonly exitCode?: number;
  /** It has ended, and a new start would fail: nobody answers at the other end. */
  readonly isServerAway?: boolean;
};

export type EncoderStatusReply = { readonly outputs?: readonly EncoderOutputStatus[] };

/** What a log says when the trouble lies at the other end. */
export const logSigns = {
  rejected: /authentication|unauthorized|forbidden|publish.*denied|badname|invalid.*key|already.*publish/is,
  tls: /certificate|(tls|ssl|handshake).*failed/is,
  dns: /getaddrinfo|resolve.*host|name.*resolution/is,
  network: /connection refused|timed out|network.*unreachable|connection.*reset/is,
} as const;

const failures = [
  [
    logSigns.rejected,
    "destination rejected publishing; check the current event's stream key and whether another encoder is using it",
  ],
  [logSigns.tls, 'secure connection failed; check Windows date/time and network security settings'],
  [logSigns.dns, 'server name could not be resolved; check the server URL and DNS connection'],
  [logSigns.network, 'network connection failed; check the server URL, firewall and outbound RTMPS connection'],
  [
    /unknown encoder|error.*loading.*shared|not found.*ffmpeg/is,
    'encoder component unavailable; reinstall the complete Corvellan desktop installer',
  ],
] as const;

const BROKEN_OFF = /broken pipe|input\/output error|end of file/i;

/** What the operator reads of an output's log. `hasSent`: the server had let it in, so address and key are right. */
export function encoderFailureMessage(diagnostic: string, hasSent = false): string {
  const known = failures.find(([sign]) => sign.test(diagnostic))?.[1];
  if (known) return known;
  if (!BROKEN_OFF.test(diagnostic)) return 'encoder stopped; check destination settings and connection';
  // So it looks from here when a platform knows no such key, or has closed the event.
  return `the server ended the connection${hasSent ? '' : '; check the stream key, and whether the event is still open'}`;
}

export const withoutAddresses = (text: string): string =>
  text.replace(/[a-z][a-z\d+.-]*:\/\/\S*/gi, '[destination redacted]');
