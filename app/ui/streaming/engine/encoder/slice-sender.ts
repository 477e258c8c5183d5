import type { EncoderSliceReply } from '../../../../shared/encoder-api.ts';
import { sentenceOf } from '../../../shell/engine/sentence-of.ts';
import { type EncoderTransport, SLICE_PATH } from './transport.ts';

const SLICE_MS = 500;
/** Ten seconds: whoever is further behind won't catch up. */
const MOST_PENDING = 20;
const START_MS = 15_000;
/** Without a new slice, or a new byte at the helper, for this long, a stream has stalled. */
const STALL_MS = 12_000;

/** Who refuses is mostly the server, and the encoder only passes on why. */
const REFUSED = /^Local encoder returned HTTP 409: /;

/** What the operator is told of each way in which it can fail. */
export type SenderWords = Readonly<Record<'late' | 'behind' | 'failed' | 'stopped' | 'refused' | 'cancelled', string>>;

type SenderOptions = {
  readonly stream: MediaStream;
  readonly mimeType: string;
  /** kbit/s. */
  readonly videoBitrate: number;
  readonly audioBitrate: number;
  readonly transport: EncoderTransport;
  readonly headers?: Readonly<Record<string, string>>;
  readonly words: SenderWords;
  /** Hears once why it has stopped by itself, if that was after its start. `isOurs`: no server has a part in it. */
  readonly onProblem: (reason: string, isOurs: boolean) => void;
};

/** Records the feed and posts it to the helper, slice by slice and in order. Used once: a receiver needs the first slice. */
export class SliceSender {
  /** Empty once the helper sends what it takes; otherwise why it never will. */
  readonly started: Promise<string>;
  readonly #options: SenderOptions;
  readonly #recorder: MediaRecorder;
  #settleStart: ((problem: string) => void) | undefined;
  #queue = Promise.resolve();
  readonly #waiting: Blob[] = [];
  /** Also those that are under way. */
  #pending = 0;
  #firstByte: Blob | undefined;
  #isStopped = false;
  #lastSliceAt = performance.now();
  #received = { bytes: 0, at: performance.now() };

  constructor(options: SenderOptions) {
    const { stream, mimeType, videoBitrate, audioBitrate, words } = options;
    this.#options = options;
    const rates = { videoBitsPerSecond: videoBitrate * 1000, audioBitsPerSecond: audioBitrate * 1000 };
    this.#recorder = new MediaRecorder(stream, { mimeType, ...rates });
    this.#recorder.ondataavailable = ({ data }) => this.#enqueue(data);
    this.#recorder.onerror = () => this.#fail(words.failed, true);
    this.#recorder.onstop = () => this.#fail(words.stopped, true);
    this.#recorder.start(SLICE_MS);
    this.started = new Promise((resolve) => {
      const timer = setTimeout(() => this.#fail(words.late), START_MS);
      this.#settleStart = (problem) => {
        clearTimeout(timer);
        this.#settleStart = undefined;
        resolve(problem);
      };
    });
  }

  get diagnostics() {
    const lastChunkAgeMs = Math.max(0, performance.now() - this.#lastSliceAt);
    return { pendingChunks: this.#pending, recorderState: this.#recorder.state, lastChunkAgeMs };
  }

  /** Notes what the helper has counted, and tells whether slices are still made and still arrive. */
  flows(bytesReceived = 0): boolean {
    if (bytesReceived > this.#received.bytes) this.#received = { bytes: bytesReceived, at: performance.now() };
    return performance.now() - Math.min(this.#lastSliceAt, this.#received.at) <= STALL_MS;
  }

  /** The console has made no slice for long: it stood still, or its sound did. */
  get isStarved(): boolean {
    return performance.now() - this.#lastSliceAt > STALL_MS;
  }

  /** Done when none of its slices is under way any more. */
  stop(): Promise<void> {
    this.#isStopped = true;
    this.#settleStart?.(this.#options.words.cancelled);
    if (this.#recorder.state !== 'inactive') this.#recorder.stop();
    return this.#queue;
  }

  #enqueue(part: Blob): void {
    if (this.#isStopped || part.size === 0) return;
    this.#lastSliceAt = performance.now();
    // A recorder that is slow to begin hands out the first byte of its header alone. Nobody could begin with that.
    const slice = this.#firstByte ? new Blob([this.#firstByte, part], { type: part.type }) : part;
    this.#firstByte = slice.size === 1 ? slice : undefined;
    if (this.#firstByte) return;
    this.#waiting.push(slice);
    this.#pending += 1;
    if (this.#pending > MOST_PENDING) this.#fail(this.#options.words.behind);
    else this.#queue = this.#queue.then(() => this.#post());
  }

  /** All that wait go together: on a busy computer each post takes longer than a slice, however little it holds. */
  async #post(): Promise<void> {
    const slices = this.#waiting.splice(0);
    if (this.#isStopped || slices.length === 0) return;
    const { transport, headers, words } = this.#options;
    try {
      const type = slices[0]?.type || 'application/octet-stream';
      const reply: EncoderSliceReply = await transport(SLICE_PATH, {
        body: new Blob(slices, { type }),
        headers: { 'Content-Type': type, ...headers },
      });
      this.#pending -= slices.length;
      if (reply.isAdmitted !== false) this.#settleStart?.('');
    } catch (problem) {
      this.#fail(sentenceOf(problem, words.refused).replace(REFUSED, ''));
    }
  }

  #fail(reason: string, isOurs = false): void {
    if (this.#isStopped) return;
    const hadStarted = !this.#settleStart;
    this.#settleStart?.(reason);
    void this.stop();
    if (hadStarted) this.#options.onProblem(reason, isOurs);
  }
}
