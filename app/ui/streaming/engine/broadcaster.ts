import { refuseUnless } from '../../../shared/refusal.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { isDestinationReady, type StreamDestination, streamDestinationProblem } from '../model/destination.ts';
import { goLiveRefusal } from '../model/go-live.ts';
import type { StreamingState } from '../model/streaming-state.ts';
import { changeStreaming } from '../operations/change-streaming.ts';
import { markChecked } from '../operations/destinations.ts';
import { markLive, markStreamFailed, takeDeliveries, takeEncoderStatus } from '../operations/go-live.ts';
import { markStopFailed, markStreamStopped } from '../operations/stop.ts';
import { type EncoderClient, encoderClient, waitEncoderReady } from './encoder/encoder-client.ts';
import type { ProgramCapture } from './picture/program-capture.ts';
import { type ProgramFeeds, programFeeds } from './program-feeds.ts';

type Encoder = Pick<EncoderClient, 'start' | 'status' | 'stop'>;

/** Sends the stream's picture and sound to the encoder, and tells the operator how that goes. */
export class Broadcaster implements Engine {
  readonly #shell: Shell;
  readonly #encoder: Encoder;
  readonly #feeds: Pick<ProgramFeeds, 'streamProgramFeed'>;
  #feed: ProgramCapture | undefined;
  /** While it starts. */
  #start: AbortController | undefined;
  #stopping: Promise<void> | undefined;

  constructor(shell: Shell, encoder: Encoder, feeds: Pick<ProgramFeeds, 'streamProgramFeed'>) {
    this.#shell = shell;
    this.#encoder = encoder;
    this.#feeds = feeds;
  }

  /** Whether the stream went live. If not, the streaming status says why. */
  async startStreaming(): Promise<boolean> {
    const { streaming } = this.#shell.state;
    if (streaming.starting || streaming.live) return false;
    const refusal = goLiveRefusal(streaming);
    const status = refusal || 'Starting encoder and selected audio...';
    this.#change({ lastError: '', status, starting: refusal === '', liveSince: Date.now() });
    if (refusal) return false;
    const start = new AbortController();
    this.#start = start;
    try {
      return await this.#goOnAir(streaming, start.signal);
    } catch (problem) {
      if (!start.signal.aborted) this.#fail(sentenceOf(problem, 'Could not start the program feed'));
      return false;
    } finally {
      if (!start.signal.aborted) this.#change({ starting: false });
    }
  }

  /** Also while it starts. A second press waits for the first. */
  async stopStreaming(): Promise<void> {
    this.#start?.abort();
    this.#stopping ??= this.#stop().finally(() => {
      this.#stopping = undefined;
    });
    await this.#stopping;
  }

  /** Asks only the encoder on this computer: nothing is sent to the destination. */
  async checkDestinationSettings(id: string): Promise<void> {
    const destination = this.#shell.state.streaming.destinations.find((one) => one.id === id);
    if (!destination) return;
    const problem = streamDestinationProblem(destination);
    this.#change({ status: problem ? `${destination.name}: ${problem}` : 'Checking the encoder on this computer...' });
    if (problem) return;
    const isReady = await this.#encoderReady().then(Boolean, () => false);
    this.#shell.run(markChecked, destination, isReady);
  }

  close(): void {
    this.#start?.abort();
    this.#stopProgramFeed();
  }

  async #goOnAir({ destinations, settings }: StreamingState, stopped: AbortSignal): Promise<boolean> {
    await this.#encoderReady();
    if (stopped.aborted) return false;
    const feed = await this.#feeds.streamProgramFeed();
    refuseUnless(feed !== undefined, 'Live streaming needs a browser or desktop shell that supports canvas capture.');
    if (stopped.aborted) {
      feed.stop();
      return false;
    }
    this.#feed = feed;
    const ready = () => destinations.filter((one) => isDestinationReady(one) && this.#isEnabled(one));
    await this.#encoder.start({
      destinations: ready,
      programStream: feed.stream,
      settings,
      onStatus: (...told) => this.#shell.run(takeEncoderStatus, ...told),
      onDeliveries: (deliveries) => this.#shell.run(takeDeliveries, deliveries),
      onError: (message) => this.#fail(message),
    });
    // It may have been stopped, or have given up.
    if (this.#feed !== feed || stopped.aborted) return false;
    this.#shell.run(markLive, ready().length);
    return true;
  }

  /** Whatever the encoder answers, it gets no more picture or sound: who presses Stop must be off air. */
  async #stop(): Promise<void> {
    // On a dead line this takes ten seconds.
    this.#change({ status: 'Stopping the stream...' });
    try {
      // As long as a start has no feed, the encoder has no part in it.
      if (this.#feed || !this.#shell.state.streaming.starting) await this.#encoder.stop();
      this.#shell.run(markStreamStopped);
    } catch (problem) {
      this.#shell.run(markStopFailed, sentenceOf(problem, 'it did not answer'));
    } finally {
      this.#stopProgramFeed();
    }
  }

  #isEnabled({ id }: StreamDestination): boolean {
    return this.#shell.state.streaming.destinations.some((one) => one.id === id && one.enabled);
  }

  #encoderReady() {
    return waitEncoderReady(() => this.#encoder.status());
  }

  #fail(reason: string): void {
    this.#stopProgramFeed();
    this.#shell.run(markStreamFailed, reason);
  }

  #stopProgramFeed(): void {
    this.#feed?.stop();
    this.#feed = undefined;
  }

  #change(change: Partial<StreamingState>): void {
    this.#shell.run(changeStreaming, change);
  }
}

export const broadcaster: EngineMaker<Broadcaster> = (shell, _, engines) =>
  new Broadcaster(shell, engines.get(encoderClient), engines.get(programFeeds));
