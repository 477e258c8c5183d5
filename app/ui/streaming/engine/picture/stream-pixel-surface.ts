import { clamp } from '../../../../shared/clamp.ts';
import { shaderPicturesOf } from '../../../program/media/shader-pictures.ts';
import type { ProgramState } from '../../../program/model/program-state.ts';
import type { Overlay } from '../../../program/paint/picture-painter.ts';
import { outputResolution, ProgramPainter } from '../../../program/paint/program-painter.ts';
import { type Troubles, troubles } from '../../../shell/engine/troubles.ts';
import type { Engine, EngineMaker } from '../../../shell/engines.ts';
import type { Trouble } from '../../../shell/model/trouble.ts';
import type { Shell } from '../../../shell/shell.ts';
import { parseGuestDeviceId } from '../../model/guests.ts';
import { directCamera, hasWords, isDirectCamera, streamOutput, streamPicture } from '../../model/stream-picture.ts';
import { isOnAir } from '../../model/streaming-state.ts';
import { guestHost } from '../guests/guest-host.ts';
import { type GuestRoomSight, noGuestRoom } from '../guests/guest-room-sight.ts';
import { DirectCamera } from './direct-camera.ts';
import { guestStage, paintGuestGrid } from './guest-grid.ts';
import { LibraryFeedSheet, libraryFeed } from './library-feed.ts';

type Watcher = (canvas: HTMLCanvasElement) => void;
/** Milliseconds: until then a camera that was just chosen may still open. */
const OPENS_MS = 4000;

const cameraTroubles: readonly Trouble[] = [
  {
    sentence: 'The streaming camera has no picture: viewers see Streaming Program',
    tone: 'error',
    place: { workspace: 'streaming', panel: 'streaming-control' },
  },
];

type Guests = () => Pick<GuestRoomSight, 'calls' | 'layout'>;

/**
 * The one canvas that stream and recording are made of. It is on no page, is painted by a timer, since a minimised
 * window gets no frames, and rests while nobody watches.
 */
export class StreamPixelSurface implements Engine {
  readonly canvas = document.createElement('canvas');
  readonly #shell: Shell;
  readonly #guests: Guests;
  readonly #watchers = new Set<Watcher>();
  readonly #camera = new DirectCamera();
  readonly #feedSheet = new LibraryFeedSheet();
  readonly #stopFollowing: () => void;
  readonly #tell: Troubles['tell'];
  /** Since when the camera that is wanted on air has had no picture. */
  #lacksCameraSince: number | undefined;
  #painter: ProgramPainter | undefined;
  #timer: ReturnType<typeof setInterval> | undefined;
  #fps = 0;

  constructor(shell: Shell, guests: Guests = () => noGuestRoom, tell: Troubles['tell'] = () => {}) {
    this.#guests = guests;
    this.#tell = tell;
    this.#shell = shell;
    // On air the format stays: another size would end the picture of a recording, and leave it the sound alone.
    this.#stopFollowing = shell.watch(
      ({ streaming }) => !isOnAir(streaming) && `${streaming.settings.fps} ${streaming.settings.recordingResolution}`,
      (format) => format && this.#restart(),
    );
  }

  /** Pictures a second, while somebody watches. */
  get fps(): number {
    return this.#fps;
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
      this.#camera.follow('');
      this.#noteCamera(true);
      this.#painter?.close();
      this.#painter = undefined;
      return;
    }
    const { fps, recordingResolution } = this.#shell.state.streaming.settings;
    this.#fps = clamp(fps, 1, 60);
    const frameMs = 1000 / this.#fps;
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
    this.#camera.follow(directCamera(state) ?? '');
    const cameraId = this.#camera.next();
    this.#noteCamera(cameraId !== undefined || !directCamera(state) || !isOnAir(state.streaming));
    const overlay = (shown: ProgramState) => this.#overlay(now, shown);
    this.#painter?.drawProgramOutput(context, streamPicture(state, cameraId), now, overlay);
    shaderPicturesOf(window).keepPace(now, frameMs);
    for (const watcher of [...this.#watchers]) watcher(this.canvas);
  }

  #noteCamera(isWell: boolean): void {
    const now = performance.now();
    if (isWell && this.#lacksCameraSince === undefined) return;
    this.#lacksCameraSince = isWell ? undefined : (this.#lacksCameraSince ?? now);
    const isLost = this.#lacksCameraSince !== undefined && now - this.#lacksCameraSince > OPENS_MS;
    this.#tell('stream camera', isLost ? cameraTroubles : []);
  }

  /** The guests, and the words over them. `shown` may still be the picture from before: the next one is on its way. */
  #overlay(now: number, shown: ProgramState): Overlay | undefined {
    const { state } = this.#shell;
    const { blackout, programBackground } = streamOutput(state);
    const behind = isDirectCamera(shown) ? undefined : parseGuestDeviceId(programBackground?.deviceId);
    const { calls, layout } = this.#guests();
    const onAir = guestStage(calls);
    const others = onAir.filter(({ id }) => id !== behind);
    // Whoever is the background needs no tile, unless those of the others hide it.
    const isHidden = layout === 'grid' && others.length > 0 && others.every(({ transparent }) => !transparent);
    const guests = isHidden ? onAir : others;
    const feed = hasWords(shown) ? undefined : libraryFeed(state);
    if (blackout || (!feed && guests.length === 0)) return undefined;
    return {
      content: [feed, guests.length > 0 && now],
      draw: (brush) => {
        paintGuestGrid(brush, guests, layout);
        if (feed) this.#feedSheet.draw(brush, feed);
      },
    };
  }
}

export const streamPixelSurface: EngineMaker<StreamPixelSurface> = (shell, _, engines) =>
  new StreamPixelSurface(shell, engines.get(guestHost).sight.get, engines.get(troubles).tell);
