import { Refusal } from '../../../shared/refusal.ts';
import { stopTracks } from '../../shell/engine/live-track.ts';
import { Signal } from '../../shell/signal.ts';
import { CaptureVideoSharing, type StreamListener } from './capture-sharing.ts';
import { lastFrameOf, stillTrack } from './last-picture.ts';

/** `monitor`: the picker offers whole screens first. */
export type CaptureSurface = 'monitor' | 'window';

export type Capture = {
  readonly stream?: MediaStream;
  readonly status: string;
  /** The source, which has ended while it was shared. */
  readonly lost?: string;
};

/**
 * The browser doesn't tell whether a window was closed or somebody has pressed its own "Stop sharing", perhaps for a
 * message that nobody should read. Until then the audience sees its last picture.
 */
const LAST_PICTURE_MS = 3000;

export const noCapture: Capture = { status: 'Choose an entire screen, a window or a browser tab.' };
const stopped: Capture = { status: 'Sharing stopped. Choose a source to reconnect.' };

type Picker = (wish: DisplayMediaStreamOptions) => Promise<MediaStream>;

const pickDisplay: Picker = async (wish) => {
  if (navigator.mediaDevices?.getDisplayMedia) return navigator.mediaDevices.getDisplayMedia(wish);
  throw new Refusal(
    'Screen sharing is unavailable here. Open Corvellan in Chrome or Edge to capture a screen or window.',
  );
};

/** The browser gives most windows and screens a number in place of a name. */
function nameOf({ label }: MediaStreamTrack): string {
  const [, kind] = label.match(/^(window|screen):/) ?? [];
  return kind ? `A ${kind}` : label || 'Selected screen/window';
}

function failure(problem: unknown): string {
  if (!(problem instanceof Error)) return 'Screen sharing could not start.';
  return ['NotAllowedError', 'AbortError'].includes(problem.name)
    ? 'Capture canceled or permission denied. Click Choose screen/window to try again.'
    : problem.message;
}

/** The screens and windows that this window captures, by capture id. Sound stays with the mixer. */
export class CaptureStreamRegistry {
  readonly captures = new Signal<ReadonlyMap<string, Capture>>(new Map());
  readonly #sharing = new CaptureVideoSharing((id) => this.#streamOf(id));
  readonly #pick: Picker;
  /** What was asked last: a picker that answers late sees by it that it was overtaken. */
  readonly #asked = new Map<string, object>();

  constructor(pick = pickDisplay) {
    this.#pick = pick;
  }

  /** Asks the operator for a source. The one before stays until another is there. Tells whether the new one runs. */
  async startScreenCapture(id: string, surface?: CaptureSurface, frameRate = 30): Promise<boolean> {
    // Left alone the picker opens on the browser's tabs, and the desktop program has none.
    const displaySurface = surface ?? (window.corvellanDesktop && 'window');
    const asking = {};
    this.#asked.set(id, asking);
    this.#tell(id, 'Select a source in the screen sharing picker.');
    const isOvertaken = () => this.#asked.get(id) !== asking;
    try {
      const stream = await this.#pick({ audio: false, video: { displaySurface, frameRate: { ideal: frameRate } } });
      const [track] = stream.getVideoTracks();
      if (isOvertaken() || track?.readyState !== 'live') {
        stopTracks(stream);
        throw new Refusal('The selected source is no longer available. Choose another source.');
      }
      void this.#watchEnd(id, stream, track);
      const status = `Sharing: ${nameOf(track)}. Audio stays on the mixer.`;
      this.#replace(id, { stream, status });
      return true;
    } catch (problem) {
      if (!isOvertaken()) this.#tell(id, failure(problem));
      return false;
    }
  }

  async #watchEnd(id: string, stream: MediaStream, track: MediaStreamTrack): Promise<void> {
    const { displaySurface } = track.getSettings();
    const last = await lastFrameOf(track);
    const isShared = () => this.#streamOf(id) === stream;
    // Nobody can close a whole screen.
    if (isShared() && displaySurface === 'monitor') this.#replace(id, stopped);
    if (isShared()) {
      if (last) {
        // In the same stream: every view goes on, and none begins anew with nothing to show.
        stream.addTrack(stillTrack(last));
        stream.removeTrack(track);
        this.#sharing.publish(id);
      }
      const lost = { status: 'The source was closed, or no longer shared. Choose another one.', lost: nameOf(track) };
      this.#set(id, { stream, ...lost });
      setTimeout(() => isShared() && this.#replace(id, lost), LAST_PICTURE_MS);
    }
    last?.close();
  }

  stopScreenCapture(id: string): void {
    this.#asked.delete(id);
    this.#replace(id, stopped);
  }

  /** Stops and forgets the captures that are not wanted any more, also those whose picker still stands open. */
  keepOnly(isWanted: (id: string) => boolean): void {
    for (const id of this.captures.get().keys()) {
      if (isWanted(id)) continue;
      this.stopScreenCapture(id);
      this.captures.set(new Map([...this.captures.get()].filter(([other]) => other !== id)));
    }
  }

  /** Tells a capture's picture, this window's own or another's, now and whenever it changes. */
  follow(id: string, listener: StreamListener): () => void {
    let release: (() => void) | undefined;
    const look = () => {
      const own = this.#streamOf(id);
      if (!own) {
        release ??= this.#sharing.acquire(id, listener);
        return;
      }
      release?.();
      release = undefined;
      listener(own);
    };
    look();
    const unsubscribe = this.captures.subscribe(look);
    return () => {
      unsubscribe();
      release?.();
    };
  }

  #streamOf(id: string): MediaStream | undefined {
    return this.captures.get().get(id)?.stream;
  }

  #tell(id: string, status: string): void {
    this.#set(id, { ...this.captures.get().get(id), status });
  }

  #set(id: string, capture: Capture): void {
    this.captures.set(new Map(this.captures.get()).set(id, capture));
  }

  #replace(id: string, capture: Capture): void {
    const old = this.#streamOf(id);
    this.#set(id, capture);
    this.#sharing.publish(id);
    stopTracks(old);
  }
}

export const screenCaptures = new CaptureStreamRegistry();
