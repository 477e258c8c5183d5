import type { Multitrack, MultitrackBlock } from '../../../shared/multitrack.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { OpenTake, RecordingTrack } from '../../../shared/take-manifest.ts';

type Request = MultitrackBlock &
  Pick<OpenTake, 'tracks' | 'sampleRate'> & { op: string; start: number; reason: string };

export const takeOf = (tracks: readonly RecordingTrack[], fields: Partial<OpenTake>): OpenTake => ({
  headerBytes: 80,
  name: 'Sunday',
  sampleRate: 48_000,
  frames: 0,
  duration: 0,
  tap: 'pre-effects',
  startedAt: '',
  tracks: tracks.map((track) => ({ ...track, file: '', peaks: [] })),
  incomplete: false,
  error: '',
  manifestPath: '/takes/take.json',
  ...fields,
});

/** The host's recorder for tests in a browser. Its takes are mono, and all their tracks hold `sampleAt`. */
export class MemoryHost {
  take: OpenTake | undefined;
  sampleAt = (_frame: number): number => 0;
  /** Asked before each answer, by the request's `op`: it may hold the answer up, or fail it. */
  before: Record<string, (() => unknown) | undefined> = {};
  readonly blocks: MultitrackBlock[] = [];
  #started: Request | undefined;

  readonly multitrack = (async (request: Request) => {
    await this.before[request.op]?.();
    return this.#answer(request);
  }) as unknown as Multitrack;

  #answer(request: Request): unknown {
    const { op, start, frames, reason } = request;
    const started = this.#started;
    if (op === 'start') this.#started = request;
    if (op === 'write') this.blocks.push(request);
    if (op === 'read-playback') {
      return { frames, pcm: Float32Array.from({ length: frames }, (_, at) => this.sampleAt(start + at)) };
    }
    if (op.endsWith('playback')) return this.take ?? Promise.reject(new Refusal('Invalid take manifest'));
    if (op !== 'stop' || !started) return { folder: 'takes', active: started !== undefined };
    this.#started = undefined;
    const written = this.blocks.reduce((sum, block) => sum + block.frames, 0);
    this.take = takeOf(started.tracks, { sampleRate: started.sampleRate, frames: written, error: reason });
    return { folder: 'takes', completed: this.take };
  }
}
