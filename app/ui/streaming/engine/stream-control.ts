import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { changeStreaming } from '../operations/change-streaming.ts';
import { type Broadcaster, broadcaster } from './broadcaster.ts';
import { isSendingOrLost } from './encoder-watch.ts';
import { type LocalRecorder, localRecorder } from './recording/local-recorder.ts';

type Stream = Pick<Broadcaster, 'startStreaming' | 'stopStreaming'>;
type Recorder = Pick<LocalRecorder, 'isRunning' | 'startLocalRecording' | 'stopLocalRecording'>;

const NOT_RECORDED = 'Nothing is sent or recorded. To record without the stream, press Record Only.';

/** Starts and stops the stream and the local recording, as one action of the operator. */
export class StreamControl implements Engine {
  readonly #shell: Shell;
  readonly #stream: Stream;
  readonly #recorder: Recorder;
  #closed = false;

  constructor(shell: Shell, stream: Stream, recorder: Recorder) {
    this.#shell = shell;
    this.#stream = stream;
    this.#recorder = recorder;
  }

  /** A stream that fails to start records nothing: whoever wanted both is told so, with Live in front by then. */
  async goLive(forceRecording = false): Promise<void> {
    const { recordingMode, autoRecord } = this.#shell.state.streaming.settings;
    const records = forceRecording || autoRecord || recordingMode !== 'stream-only';
    if (recordingMode !== 'record-only' && !(await this.#stream.startStreaming())) {
      const { lastError, recording } = this.#shell.state.streaming;
      if (records && lastError && !recording) this.#shell.say(`${NOT_RECORDED} ${lastError}`);
    } else if (records && !this.#closed) await this.#recorder.startLocalRecording();
  }

  /** The recording doesn't wait for a slow encoder. A stream that failed is no trouble to somebody who wants none. */
  async stopAll(): Promise<void> {
    const isSending = isSendingOrLost(this.#shell.state);
    this.#shell.run(changeStreaming, { lastError: '' });
    const stopped = isSending && this.#stream.stopStreaming();
    if (this.#recorder.isRunning) this.#recorder.stopLocalRecording();
    await stopped;
  }

  close(): void {
    this.#closed = true;
  }
}

export const streamControl: EngineMaker<StreamControl> = (shell, _, engines) =>
  new StreamControl(shell, engines.get(broadcaster), engines.get(localRecorder));
