import { clamp } from '../../../../shared/clamp.ts';
import { shaderPicturesOf } from '../../../program/media/shader-pictures.ts';
import type { Overlay } from '../../../program/paint/picture-painter.ts';
import { outputResolution, ProgramPainter } from '../../../program/paint/program-painter.ts';
import type { Engine, EngineMaker } from '../../../shell/engines.ts';
import type { Shell } from '../../../shell/shell.ts';
import { streamOutput, streamPicture } from '../../model/stream-picture.ts';
import { LibraryFeedSheet, libraryFeed } from './library-feed.ts';

type Watcher = (canvas: HTMLCanvasElement) => void;

/**
 * The one canvas that stream and recording are made of. It is on no page, is painted by a timer, since a minimised
 * window gets no frames, and rests while nobody watches.
 */
export class StreamPixelSurface implements Engine {
  readonly canvas = document.createElement('canvas');
  readonly #shell: Shell;
  readonly #watchers = new Set<Watcher>();
  readonly #feedSheet = new LibraryFeedSheet();
  readonly #stopFollowing: () => void;
  #painter: ProgramPainter | undefined;
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(shell: Shell) {
    this.#shell = shell;
    this.#stopFollowing = shell.watch(
      ({ streaming: { settings } }) => `${settings.fps} ${settings.recordingResolution}`,
      () => this.#restart(),
    );
  }

  /** Calls after each frame, until the returned function is called. */
  watch(watcher: Watcher): () => void {
    this.#watchers.add(watcher);
    if (!this.#painter) this.#restart();
    return () => {
      this.#watchers.delete(watcher);
      if (this.#watchers.size === 0) this.#restart();
    };
  }

  close(): void {
    this.#stopFollowing();
    this.#watchers.clear();
    this.#restart();
  }

  #restart(): void {
    clearInterval(this.#timer);
    if (this.#watchers.size === 0) {
      this.#painter?.close();
      this.#painter = undefined;
      return;
    }
    const { fps, recordingResolution } = this.#shell.state.streaming.settings;
    const frameMs = 1000 / clamp(fps, 1, 60);
    Object.assign(this.canvas, outputResolution(recordingResolution));
    this.#painter ??= new ProgramPainter('stream');
    this.#timer = setInterval(() => this.#paint(frameMs), frameMs);
    this.#paint(frameMs);
  }

  #paint(frameMs: number): void {
    const context = this.canvas.getContext('2d', { alpha: false });
    if (!context) return;
    const { state } = this.#shell;
    const now = Date.now();
    const feed = streamOutput(state).blackout ? undefined : libraryFeed(state);
    const overlay: Overlay | undefined = feed && { content: feed, draw: (brush) => this.#feedSheet.draw(brush, feed) };
    this.#painter?.drawProgramOutput(context, streamPicture(state), now, overlay);
    shaderPicturesOf(window).keepPace(now, frameMs);
    for (const watcher of [...this.#watchers]) watcher(this.canvas);
  }
}

export const streamPixelSurface: EngineMaker<StreamPixelSurface> = (shell) => new StreamPixelSurface(shell);
