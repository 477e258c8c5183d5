/** 0 leaves each to the driver. */
export type AsioInputSettings = { readonly sampleRate: number; readonly bufferFrames: number };

export type AsioCapabilities = {
  readonly channels: number;
  readonly sampleRate: number;
  /** In frames. Granularity -1: powers of two. */
  readonly buffer: Readonly<Record<'minimum' | 'maximum' | 'preferred' | 'granularity', number>>;
  readonly sampleRates: readonly number[];
  readonly channelNames: readonly string[];
};

export type NativeInputDevice = {
  readonly deviceId: string;
  readonly label: string;
  readonly inputChannels: number;
  readonly outputChannels: number;
  readonly groupId: string;
  readonly connected: true;
};

/** The first line of a capture helper. */
export type CaptureFormat = {
  readonly channels: number;
  readonly sampleRate: number;
  readonly mode?: unknown;
  readonly bufferFrames?: unknown;
};

export type CaptureSession = CaptureFormat & { readonly token: string };

/** Interleaved samples, and how many packets have been dropped or have followed a gap since the start. */
export type CaptureBlock = { readonly pcm: Float32Array; readonly dropped: number; readonly discontinuities: number };

/** To the capture processor. `reset`: what it holds is stale. */
export type CapturePortMessage = { readonly reset: boolean; readonly pcm?: Float32Array; readonly sequence?: number };
export type CapturePortAck = { readonly ack: true; readonly sequence?: number };

/** So many messages at most are on their way to the processor. */
export const MOST_UNACKNOWLEDGED = 3;

/** A helper's packet: its frames and flags as 32-bit numbers, 16 bytes that nobody reads, then its samples. */
export const PACKET_HEAD_BYTES = 24;
export const MOST_PACKET_FRAMES = 1024;

export const INPUT_GONE = 'Windows input disconnected; mixer receives silence';

/** What a page asks of the desktop's own capture. */
export interface WindowsAudioBridge {
  (request: { readonly op: 'list' }): Promise<readonly NativeInputDevice[]>;
  (request: { readonly op: 'start'; deviceId: string; options?: AsioInputSettings }): Promise<CaptureSession>;
  (request: { readonly op: 'asio-probe'; deviceId: string }): Promise<AsioCapabilities>;
  (request: { readonly op: 'read'; token: string }): Promise<CaptureBlock>;
  (
    request:
      | { readonly op: 'asio-panel'; deviceId: string }
      | { readonly op: 'port-state'; token: string; running: boolean }
      | { readonly op: 'stop'; token: string },
  ): Promise<true>;
}
