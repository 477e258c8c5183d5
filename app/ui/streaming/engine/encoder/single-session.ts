/*
 * Sends one recording to a helper that feeds all outputs from it. An attempt agrees on a format,
 * orders the start and waits for the first slice; then a status check runs every two seconds. A
 * problem from the sender or the check ends the attempt and begins another, until the retries are
 * used up and the session stops for good. Each callback holds the sender it belongs to, and one
 * that is no longer current is ignored.
 */
import type { EncoderHealthReply, EncoderStatusReply } from '../../../../shared/encoder-api.ts';
import { orUndo } from '../../../../shared/endings.ts';
import { Refusal, refuseUnless } from '../../../../shared/refusal.ts';
import { Alarm } from '../../../../shared/waiting.ts';
import { isBelowRealTime } from '../../model/encoder-progress.ts';
import { streamMimeType } from '../recorder-types.ts';
import {
  type EncoderSession,
  MOST_RETRIES,
  type SessionRequest,
  startBody,
  TOO_SLOW,
  WATCH_MS,
} from './session-request.ts';
import { type SenderWords, SliceSender } from './slice-sender.ts';
import { asJson, type EncoderTransport } from './transport.ts';

const RETRY_MS = 2000;

const words: SenderWords = {
  late: 'Program video did not reach the encoder within 15 seconds',
  behind: 'Encoder cannot keep up with Program video',
  failed: 'Browser could not encode the Program feed',
  stopped: 'Program encoder stopped unexpectedly',
  refused: 'Encoder stopped receiving Program media',
  cancelled: 'Encoder startup cancelled',
};

/** For a helper that can't run destinations apart: one recorder feeds them all, and they fail and return together. */
export class SingleSession implements EncoderSession {
  readonly #request: SessionRequest;
  readonly #transport: EncoderTransport;
  /** The present attempt's. What an earlier one hears no longer counts. */
  #sender: SliceSender | undefined;
  /**
   * Serves both the next status check and the next retry, so ending an attempt calls off whichever
   * is due.
   */
  readonly #next = new Alarm();
  /**
   * Never set back, so the limit holds for the whole broadcast, however well it ran in between.
   */
  #reconnects = 0;
  #isCancelled = false;

  constructor(request: SessionRequest, transport: EncoderTransport) {
    this.#request = request;
    this.#transport = transport;
  }

  start(): Promise<void> {
    return orUndo(
      () => this.#attempt(),
      // Also after a stop: the helper may have begun since.
      () => this.stop(),
    );
  }

  async stop(): Promise<void> {
    this.#isCancelled = true;
    // Drops the sender before the order goes out, so a status reply still on its way can't set off
    // a reconnect.
    void this.#endAttempt();
    await this.#transport('/encoder/stop', asJson()).catch(() => {});
  }

  diagnostics = () => [];

  async updateOutputs(): Promise<void> {
    throw new Refusal(
      'Adding destinations while live needs the updated desktop encoder. Existing destinations are still sending.',
    );
  }

  async #attempt(): Promise<void> {
    const transport = this.#transport;
    const { programStream: stream, settings } = this.#request;
    const mimeType = await agreeOnType(transport);
    refuseUnless(!this.#isCancelled, words.cancelled);
    await transport('/encoder/start', startBody(this.#request, mimeType));
    // A stop may have reached the helper before this start did. Throwing here makes both callers
    // send another stop.
    refuseUnless(!this.#isCancelled, words.cancelled);
    const { videoBitrate, audioBitrate } = settings;
    const onProblem = (reason: string) => void this.#reconnect(reason);
    const sender = new SliceSender({ stream, mimeType, videoBitrate, audioBitrate, transport, words, onProblem });
    this.#sender = sender;
    // Resolves to a problem in words, or to an empty text when media flows, so failure has to be
    // turned into a throw.
    const problem = await sender.started;
    refuseUnless(problem === '', problem);
    this.#watchLater(sender);
  }

  #endAttempt(): Promise<void> | undefined {
    const sender = this.#sender;
    // Cleared before the sender is stopped: from here on, a check that is still waiting sees that
    // it is outdated.
    this.#sender = undefined;
    this.#next.stop();
    return sender?.stop();
  }

  #watchLater(sender: SliceSender): void {
    if (sender === this.#sender) this.#next.set(WATCH_MS, () => void this.#watch(sender));
  }

  async #watch(sender: SliceSender): Promise<void> {
    const { outputs, onStatus } = this.#request;
    const status: EncoderStatusReply | undefined = await this.#transport('/encoder/status').catch(() => undefined);
    // The attempt may have ended during the request, and this reply would then be held against its
    // successor.
    if (sender !== this.#sender) return;
    if (!status) return this.#reconnect('Native encoder connection lost');
    const running = status.outputs?.filter((output) => output.running) ?? [];
    if (running.length === 0) return this.#reconnect('Native encoder has no running output');
    // All or nothing: with a running and b ended, a is restarted too, because both hang on the
    // same recording.
    if (!outputs.every(({ name }) => running.some((output) => output.name === name))) {
      return this.#reconnect('One or more selected encoder outputs stopped');
    }
    // An output that reports no byte count adds 0 to the sum that shows whether media still
    // arrives.
    const received = running.reduce((sum, { bytesReceived = 0 }) => sum + bytesReceived, 0);
    if (!sender.flows(received)) return this.#reconnect('Program media delivery stalled');
    if (running.some(({ diagnostic }) => isBelowRealTime(diagnostic))) {
      const advice = 'Lower resolution or disable local recording.';
      onStatus(`Encoder is falling behind real time. ${advice}`, 'warning', TOO_SLOW);
    } else onStatus('Encoder sending video and audio; verify the destination preview', 'sending');
    this.#watchLater(sender);
  }

  async #reconnect(reason: string): Promise<void> {
    const { settings, onStatus, onError } = this.#request;
    const ended = this.#endAttempt();
    // Three retries are allowed, so the fourth trouble ends here. With reconnect off the first one
    // does.
    if (!settings.reconnect || this.#reconnects === MOST_RETRIES) {
      void this.stop();
      const advice =
        this.#reconnects > 0
          ? 'Automatic reconnect attempts exhausted.'
          : 'Check the destination key, encoder and connection.';
      return onError(`${reason}. ${advice}`);
    }
    // Counted before the attempt, so one that fails uses up a retry as well.
    this.#reconnects += 1;
    onStatus(`Reconnecting encoder (${this.#reconnects}/${MOST_RETRIES}): ${reason}`, 'reconnecting');
    try {
      // A slice of the old recording would spoil the new one.
      await ended;
      await this.#attempt();
      if (!this.#isCancelled) onStatus('Encoder reconnected; verify the destination preview', 'sending');
    } catch {
      // The stop came during the attempt, and the helper may have begun after it, so it is told
      // once more.
      if (this.#isCancelled) return this.stop();
      // The pause grows: 2 seconds after the first failed retry, 4 after the second. After the
      // third it is 6, and the call that follows finds the limit reached and gives up.
      this.#next.set(this.#reconnects * RETRY_MS, () => void this.#reconnect('Encoder reconnect failed'));
    }
  }
}

/**
 * Runs for each attempt, so a retry goes by what the helper says then and not by its first answer.
 */
async function agreeOnType(transport: EncoderTransport): Promise<string> {
  refuseUnless(
    'MediaRecorder' in globalThis,
    'This browser cannot encode the program. Use a current Chrome or Safari version.',
  );
  const health: EncoderHealthReply = await transport('/health').catch(() => {
    throw new Refusal(
      'Cannot reach the Corvellan encoder on this computer. Open the installed Corvellan app and allow local-network access, then retry.',
    );
  });
  refuseUnless(Boolean(health.encoderVersion), 'Update the Corvellan desktop encoder before streaming.');
  const mimeType = streamMimeType(health.inputContainers);
  if (mimeType) return mimeType;
  // Asks again as if MP4 were accepted, only to pick the message: a browser that passes this could
  // stream to another helper, one that doesn't needs replacing.
  throw new Refusal(
    streamMimeType(['mp4'])
      ? 'This browser sends MP4, but this Corvellan encoder only accepts WebM. Use current Chrome on the Mac, or update the Mac encoder to an MP4-capable version.'
      : 'This browser cannot encode a supported program format. Use current Chrome on this computer.',
  );
}
