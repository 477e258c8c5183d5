import { LONGEST_READ, type Multitrack } from '../../../shared/multitrack.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import type { OpenTake } from '../../../shared/take-manifest.ts';
import type { TimeRange } from '../../song/model/time.ts';

/** Seconds: from the first reads to the first sound, how far pieces are scheduled ahead, and the least lead of one. */
const LEAD = 0.15;
const AHEAD = 0.75;
const TOO_LATE = 0.005;
/** Frames over which the end of a loop fades into its start. */
const SEAM = 192;

/** A track that sounds: where into, and which frames of its file are its take time. */
export type Voice = {
  readonly id: string;
  readonly channels: number;
  readonly node: AudioNode;
  readonly start: number;
  readonly frames: number;
};

/** Times are seconds of take time. It plays `range` from `position` on, once or round and round. */
export type Performance = {
  readonly take: OpenTake;
  readonly voices: readonly Voice[];
  readonly position: number;
  readonly range: TimeRange;
  readonly loops: boolean;
};

/** `frames` of take time from `cursor` on. `tail` frames more are read, where the file has them. */
type Piece = {
  readonly cursor: number;
  readonly frames: number;
  readonly tail: number;
  readonly fadesIn: boolean;
  readonly fadesOut: boolean;
};

/** Streams a take from the host onto the context's clock, a quarter second at a time, until it is cancelled. */
export class PiecePlayer {
  readonly #host: Multitrack;
  readonly #context: BaseAudioContext;
  readonly #performance: Performance;
  readonly #sources = new Set<AudioBufferSourceNode>();
  /** The context's frame at which the first piece sounds. Unknown until that is read. */
  #firstFrame: number | undefined;
  /** Frames of the take: the next to read, and how many are scheduled. */
  #cursor: number;
  #scheduled = 0;
  #isPumping = false;
  #isCancelled = false;

  constructor(host: Multitrack, context: BaseAudioContext, performance: Performance) {
    this.#host = host;
    this.#context = context;
    this.#performance = performance;
    this.#cursor = Math.floor(performance.position * performance.take.sampleRate);
  }

  /** Seconds for which it has been heard. */
  get elapsed(): number {
    const { currentTime, sampleRate } = this.#context;
    return this.#firstFrame === undefined ? 0 : Math.max(0, currentTime - this.#firstFrame / sampleRate);
  }

  /** Schedules what is due. Fails when a piece can't be read, or comes too late. */
  async pump(): Promise<void> {
    if (this.#isPumping) return;
    this.#isPumping = true;
    try {
      for (let piece = this.#duePiece(); piece; piece = this.#duePiece()) await this.#play(piece);
    } finally {
      this.#isPumping = false;
    }
  }

  cancel(): void {
    this.#isCancelled = true;
    for (const source of this.#sources) {
      source.stop();
      source.disconnect();
    }
    this.#sources.clear();
  }

  /** When the scheduled sound ends. Counted in frames, so that pieces neither overlap nor leave a gap. */
  #endTime(): number {
    return (this.#firstFrame ?? 0) / this.#context.sampleRate + this.#scheduled / this.#performance.take.sampleRate;
  }

  #duePiece(): Piece | undefined {
    const { take, range, loops } = this.#performance;
    const end = Math.round(range.end * take.sampleRate);
    const wraps = this.#cursor >= end;
    const isAhead = this.#firstFrame !== undefined && this.#endTime() >= this.#context.currentTime + AHEAD;
    if (this.#isCancelled || isAhead || (wraps && !loops)) return undefined;
    const cursor = wraps ? Math.round(range.start * take.sampleRate) : this.#cursor;
    const frames = Math.min(Math.floor(take.sampleRate / 4), LONGEST_READ - SEAM, end - cursor);
    refuseUnless(frames > 0, 'Empty playback range');
    const fadesOut = loops && cursor + frames === end;
    // A take of another rate is heard between its samples: also between a piece's last and the next one.
    const tail = fadesOut ? SEAM : Number(take.sampleRate !== this.#context.sampleRate);
    return { cursor, frames, tail, fadesIn: wraps, fadesOut };
  }

  async #play(piece: Piece): Promise<void> {
    const { take, voices } = this.#performance;
    const read = () => Promise.all(voices.map((voice) => this.#read(voice, piece)));
    const buffers = await read().catch(async (problem: unknown) => {
      if (this.#isCancelled || this.#firstFrame !== undefined) throw problem;
      // A host that was started anew doesn't know the take.
      await this.#host({ op: 'restore-playback', file: take.manifestPath });
      return read();
    });
    if (this.#isCancelled) return;

    const context = this.#context;
    this.#firstFrame ??= Math.round((context.currentTime + LEAD) * context.sampleRate);
    const startTime = this.#endTime();
    refuseUnless(
      startTime >= context.currentTime + TOO_LATE,
      'Playback disk could not keep up. Playback stopped; live inputs restored.',
    );
    this.#cursor = piece.cursor + piece.frames;
    this.#scheduled += piece.frames;
    for (const [at, { node }] of voices.entries()) {
      const buffer = buffers[at];
      if (!buffer) continue;
      const source = new AudioBufferSourceNode(context, { buffer });
      source.onended = () => {
        source.disconnect();
        this.#sources.delete(source);
      };
      source.connect(node);
      source.start(startTime);
      if (piece.tail > 0 && !piece.fadesOut) source.stop(this.#endTime());
      this.#sources.add(source);
    }
  }

  /** Nothing where the voice's pass has ended before the piece. */
  async #read(voice: Voice, piece: Piece): Promise<AudioBuffer | undefined> {
    const { take, loops } = this.#performance;
    const { id, channels } = voice;
    const start = voice.start + piece.cursor;
    const available = Math.min(piece.frames, voice.frames - piece.cursor);
    if (available <= 0) return undefined;
    const frames = Math.min(available + piece.tail, take.frames - start);
    const reply = await this.#host({ op: 'read-playback', id, start, frames });
    refuseUnless(reply.frames === frames && reply.pcm.length === frames * channels, 'Incomplete playback block');

    const buffer = new AudioBuffer({ numberOfChannels: channels, length: frames, sampleRate: take.sampleRate });
    const fadesOut = piece.fadesOut || (loops && start + frames === take.frames);
    for (let channel = 0; channel < channels; channel++) {
      const samples = buffer.getChannelData(channel);
      for (let at = 0; at < frames; at++) samples[at] = reply.pcm[at * channels + channel] ?? 0;
      if (piece.fadesIn) ramp(samples.subarray(0, SEAM), (part) => part);
      if (fadesOut) ramp(samples.subarray(-SEAM), (part) => 1 - part);
    }
    return buffer;
  }
}

function ramp(samples: Float32Array, gainAt: (part: number) => number): void {
  samples.set(samples.map((sample, at) => sample * gainAt(at / samples.length)));
}
