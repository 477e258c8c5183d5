import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { StreamDestination } from '../model/destination.ts';
import { changeStreaming } from '../operations/change-streaming.ts';

/** The way to the encoder on this computer. An older one lacks some of it. Each fails with a sentence. */
export interface EncoderBridge {
  status?(): Promise<{ readonly ready: boolean; readonly message?: string }>;
  updateDestinations?(destinations: readonly StreamDestination[]): Promise<void>;
  stop?(): Promise<void>;
}

/** Sends Program to the encoder and records it. Closing it ends the session and its feeds. */
export interface Broadcaster extends Engine {
  getEncoderBridge(): EncoderBridge | undefined;
  /** Whether the stream went live. If not, the streaming status says why. */
  startStreaming(): Promise<boolean>;
  /** Ends the picture and sound that the encoder is given. */
  stopProgramFeed(): void;
  /** Tells in the recording status how it went. */
  startLocalRecording(): Promise<void>;
  /** That of the local recording. Once stopped, it finishes the file by itself. */
  readonly recorder?: Pick<MediaRecorder, 'state' | 'stop'>;
}

/** No encoder client and no recorder are installed: nothing can be started, so there is nothing to stop. */
export const broadcaster: EngineMaker<Broadcaster> = (shell) => ({
  getEncoderBridge: () => undefined,
  async startStreaming() {
    shell.run(changeStreaming, { status: 'This version can’t stream. Nothing has been sent.' });
    return false;
  },
  stopProgramFeed: () => {},
  async startLocalRecording() {
    shell.run(changeStreaming, { recordingStatus: 'This version can’t record. Nothing has been recorded.' });
  },
  close: () => {},
});
