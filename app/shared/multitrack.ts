import type { LoopCapture, OpenTake, RecordingTrack } from './take-manifest.ts';

/** Frames that one `read-playback` may ask for. */
export const LONGEST_READ = 48_000;

/** Before all that a strip does to the sound, or after its fader. */
export type CaptureTap = 'raw' | 'processed';

/** `buffers` holds each track's interleaved floats. `sequence` counts a take's blocks from 0. */
export type MultitrackBlock = {
  readonly sequence: number;
  readonly frames: number;
  readonly buffers: readonly ArrayBuffer[];
};

/** `folder` and `take` are base names; `frames`, `sampleRate` and `take` are those of the take being written. */
export type MultitrackStatus = {
  readonly available: true;
  readonly folder: string;
  readonly active: boolean;
  readonly frames: number;
  readonly sampleRate: number;
  readonly take: string;
  readonly error: string;
};

export type MultitrackStop = MultitrackStatus & { readonly completed?: OpenTake };

/** Interleaved. Fewer frames than were asked for where the take ends. */
export type PlaybackBlock = { readonly frames: number; readonly pcm: Float32Array };

/** What the page asks of the host's recorder. */
export interface Multitrack {
  (request: { readonly op: 'status' | 'choose' }): Promise<MultitrackStatus>;
  (request: {
    readonly op: 'start';
    readonly name: string;
    readonly tap: CaptureTap;
    readonly loopCapture?: LoopCapture;
    readonly sampleRate: number;
    readonly tracks: readonly RecordingTrack[];
  }): Promise<MultitrackStatus>;
  (request: { readonly op: 'write' } & MultitrackBlock): Promise<{ readonly frames: number }>;
  (request: { readonly op: 'stop'; readonly reason?: string }): Promise<MultitrackStop>;
  /** Nothing when the dialog was cancelled. */
  (request: { readonly op: 'open-playback' | 'last-playback' }): Promise<OpenTake | null>;
  (request: { readonly op: 'restore-playback'; readonly file: string }): Promise<OpenTake>;
  (request: {
    readonly op: 'read-playback';
    readonly id: string;
    readonly start: number;
    readonly frames: number;
    /** From the take that was recorded last, whichever has been opened since. */
    readonly ofRecorded?: true;
  }): Promise<PlaybackBlock>;
}
