import type { Engine, EngineMaker } from '../../shell/engines.ts';
import { Signal } from '../../shell/signal.ts';
import { Status } from '../../shell/status.ts';
import type { SongClip } from '../model/arrangement.ts';

export type StudioViewState = {
  /** The ids of what is selected. */
  readonly track: string | undefined;
  readonly clip: string | undefined;
  readonly clipClipboard: SongClip | undefined;
  /** Pixels a beat. */
  readonly zoom: number;
  readonly follow: boolean;
  /** Beats, as is the length of a new note. */
  readonly grid: number;
  readonly noteLength: number;
  readonly velocity: number;
  /** The first of the keys on screen. */
  readonly octave: number;
  readonly quantizesRecording: boolean;
  readonly tap: 'raw' | 'processed';
  /** Seconds that a master mix goes on after the song, for what still rings. */
  readonly mixTail: number;
  readonly helpShown: boolean;
  /** What is to be brought into sight. */
  readonly wanted: 'arrangement' | 'track-editor' | 'note-editor' | undefined;
};

const FAILED = 'The song studio could not do that';

export const ZOOM = { min: 8, max: 100 } as const;

/** How the studio stands. It outlives the views: keyboard and recording read it with Live in front. */
export class StudioView extends Signal<StudioViewState> implements Engine {
  /** Whether a task is running, and why the last one failed. */
  readonly status = new Status();

  constructor() {
    super({
      track: undefined,
      clip: undefined,
      clipClipboard: undefined,
      zoom: 36,
      follow: true,
      grid: 0.25,
      noteLength: 0.5,
      velocity: 0.8,
      octave: 4,
      quantizesRecording: false,
      tap: 'raw',
      mixTail: 2,
      helpShown: false,
      wanted: undefined,
    });
  }

  /** The studio is locked meanwhile, and shows the failure. */
  async runStudioTask(task: () => unknown): Promise<void> {
    await this.status.attempt(async (say) => {
      say('');
      await task();
    }, FAILED);
  }

  readonly report = (problem: unknown): void => this.status.fail(problem, FAILED);

  close(): void {}
}

export const studioView: EngineMaker<StudioView> = () => new StudioView();
