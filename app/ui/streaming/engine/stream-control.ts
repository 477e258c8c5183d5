import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { changeStreaming } from '../operations/change-streaming.ts';
import { markRecordingStopped, markStopFailed, markStreamStopped } from '../operations/stop.ts';
import { type Broadcaster, broadcaster } from './broadcaster.ts';

/** Starts and stops the stream and the local recording, as one action of the operator. */
export class StreamControl implements Engine {
  readonly #shell: Shell;
  readonly #broadcaster: Broadcaster;
  #stopping: Promise<void> | undefined;
  #closed = false;

  constructor(shell: Shell, broadcaster: Broadcaster) {
    this.#shell = shell;
    this.#broadcaster = broadcaster;
  }

  /** A stream that fails to start records nothing. */
  async goLive(forceRecording = false): Promise<void> {
    const { recordingMode, autoRecord } = this.#shell.state.streaming.settings;
    if (recordingMode !== 'record-only' && !(await this.#broadcaster.startStreaming())) return;
    const records = forceRecording || autoRecord || recordingMode !== 'stream-only';
    if (records && !this.#closed) await this.#broadcaster.startLocalRecording();
  }

  /** A second press waits for the first. */
  async stopStreaming(): Promise<void> {
    if (this.#shell.state.streaming.starting) return;
    this.#stopping ??= this.#stop().finally(() => {
      this.#stopping = undefined;
    });
    await this.#stopping;
  }

  stopLocalRecording(): void {
    const { recorder } = this.#broadcaster;
    if (!recorder || recorder.state === 'inactive') {
      this.#shell.run(changeStreaming, { recordingStatus: 'No local recording is running' });
      return;
    }
    recorder.stop();
    this.#shell.run(markRecordingStopped);
  }

  /** The recording doesn't wait for a slow encoder. */
  async stopAll(): Promise<void> {
    const { live, recording } = this.#shell.state.streaming;
    const stopped = live && this.stopStreaming();
    if (recording) this.stopLocalRecording();
    await stopped;
  }

  close(): void {
    this.#closed = true;
  }

  /** Whatever the encoder answers, it gets no more picture or sound: who presses Stop must be off air. */
  async #stop(): Promise<void> {
    const isOwn = this.#shell.state.streaming.settings.encoder === 'corvellan';
    const bridge = isOwn ? this.#broadcaster.getEncoderBridge() : undefined;
    try {
      await bridge?.stop?.();
      this.#shell.run(markStreamStopped, bridge?.stop !== undefined);
    } catch (problem) {
      this.#shell.run(markStopFailed, sentenceOf(problem, 'it did not answer'));
    } finally {
      this.#broadcaster.stopProgramFeed();
    }
  }
}

export const streamControl: EngineMaker<StreamControl> = (shell, _, engines) =>
  new StreamControl(shell, engines.get(broadcaster));
