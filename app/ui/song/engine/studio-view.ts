import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import { Signal } from '../../shell/signal.ts';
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
  /** How many tasks are running, and why the last one failed. */
  readonly tasks: number;
  readonly error: string;
};

export const ZOOM = { min: 8, max: 100 } as const;

/** How the studio stands. It outlives the views: keyboard and recording read it with Live in front. */
export class StudioView extends Signal<StudioViewState> implements Engine {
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
      tasks: 0,
      error: '',
    });
  }

  /** The studio is locked meanwhile, and shows the failure. */
  async runStudioTask(task: () => unknown): Promise<void> {
    this.change({ tasks: this.get().tasks + 1, error: '' });
    try {
      await task();
    } catch (problem) {
      this.report(problem);
    } finally {
      this.change({ tasks: this.get().tasks - 1 });
    }
  }

  readonly report = (problem: unknown): void => {
    this.change({ error: sentenceOf(problem, 'The song studio could not do that') });
  };

  close(): void {}
}

export const studioView: EngineMaker<StudioView> = () => new StudioView();
