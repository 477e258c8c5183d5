import { Refusal } from '../../../shared/refusal.ts';
import { stopTracks } from '../../shell/engine/live-track.ts';
import { Signal } from '../../shell/signal.ts';
import { CaptureVideoSharing, type StreamListener } from './capture-sharing.ts';
import { lastFrameOf, stillTrack } from './last-picture.ts';

/** `monitor`: the picker offers whole screens first. */
export type CaptureSurface = 'monitor' | 'window';

/** A new record with every start and stop: a picker that answers late sees by it that it was overtaken. */
export type Capture = {
  readonly stream?: MediaStream;
  readonly status: string;
  /** The source, which was closed while it was shared. The stream goes on with its last picture. */
  readonly lost?: string;
};

export const noCapture: Capture = { status: 'Choose an entire screen, a window or a browser tab.' };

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

  constructor(pick = pickDisplay) {
    this.#pick = pick;
  }

  /** Asks the operator for a source. The one before stays until another is there. Tells whether the new one runs. */
  async startScreenCapture(id: string, surface?: CaptureSurface, frameRate = 30): Promise<boolean> {
    // Left alone the picker opens on the browser's tabs, and the desktop program has none.
    const displaySurface = surface ?? (window.corvellanDesktop && 'window');
    const asking = { ...this.captures.get().get(id), status: 'Select a source in the screen sharing picker.' };
    this.#set(id, asking);
    const isOvertaken = () => this.captures.get().get(id) !== asking;
    try {
      const stream = await this.#pick({ audio: false, video: { displaySurface, frameRate: { ideal: frameRate } } });
      const [track] = stream.getVideoTracks();
      if (isOvertaken() || track?.readyState !== 'live') {
        stopTracks(stream);
        throw new Refusal('The selected source is no longer available. Choose another source.');
      }
      void this.#watchEnd(id, stream, track);
      const status = `Sharing: ${track.label || 'Selected screen/window'}. Audio stays on the mixer.`;
      this.#replace(id, { stream, status });
      return true;
    } catch (problem) {
      if (!isOvertaken()) this.#set(id, { ...asking, status: failure(problem) });
      return false;
    }
  }

  /** Nobody has pressed anything: the audience keeps the last picture, here, in other windows and in those to come. */
  async #watchEnd(id: string, stream: MediaStream, track: MediaStreamTrack): Promise<void> {
    const last = await lastFrameOf(track);
    if (this.#streamOf(id) === stream) {
      const status = 'The shared source was closed. Its last picture stays: choose a source, or stop sharing.';
      if (last) {
        // In the same stream: every view goes on, and none begins anew with nothing to show.
        stream.addTrack(stillTrack(last));
        stream.removeTrack(track);
        this.#sharing.publish(id);
      }
      this.#set(id, { stream, status, lost: nameOf(track) });
    }
    last?.close();
  }

  stopScreenCapture(id: string): void {
    this.#replace(id, { status: 'Sharing stopped. Choose a source to reconnect.' });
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
