/*
 * Paints a guest onto a canvas of fixed size, on a timer, and lends out the stream captured from
 * it. Leases for the same guest share one canvas, counted in `users`; the last release stops the
 * timer and the tracks and forgets the canvas, so a later lease starts a new one. The guest is
 * looked up anew at each tick, so the stream outlives a change of the guest's video element.
 */
import { Refusal } from '../../../../shared/refusal.ts';
import { stopTracks } from '../../../shell/engine/live-track.ts';
import { quickToDraw } from '../quick-frames.ts';
import type { ShareWindow } from './messages.ts';

const [WIDTH, HEIGHT, FPS] = [1280, 720, 30];

export type SenderLease = { readonly stream: MediaStream; release(): void };

type SenderCanvas = { readonly stream: MediaStream; readonly timer: ReturnType<typeof setInterval>; users: number };

/** Each guest is painted once, however many windows receive them. */
export class SenderCanvases {
  readonly #window: ShareWindow;
  readonly #canvases = new Map<string, SenderCanvas>();

  constructor(window: ShareWindow) {
    this.#window = window;
  }

  acquireGuestSender(guestId: string): SenderLease {
    const shared = this.#canvases.get(guestId) ?? this.#open(guestId);
    this.#canvases.set(guestId, shared);
    shared.users += 1;
    let held = true;
    return {
      stream: shared.stream,
      release: () => {
        // A second release of the same lease must not count, or it would take the stream from
        // another user.
        if (!held) return;
        held = false;
        shared.users -= 1;
        if (shared.users > 0) return;
        clearInterval(shared.timer);
        stopTracks(shared.stream);
        this.#canvases.delete(guestId);
      },
    };
  }

  #open(guestId: string): SenderCanvas {
    const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT });
    const context = canvas.getContext('2d', { alpha: false });
    if (!context || !canvas.captureStream) throw new Refusal('Guest output sharing is unavailable.');
    // A timer, not an animation frame: a minimised console gets none, and the guest would freeze on the projector.
    const timer = setInterval(() => this.#paint(context, guestId), 1000 / FPS);
    return { stream: canvas.captureStream(FPS), timer, users: 0 };
  }

  #paint(context: CanvasRenderingContext2D, guestId: string): void {
    // Black goes down first, so a guest without a picture leaves a black frame and not the last
    // one.
    context.fillRect(0, 0, WIDTH, HEIGHT);
    const guest = this.#window.findLiveLocalGuest(guestId);
    if (!guest || guest.video.readyState < guest.video.HAVE_CURRENT_DATA) return;
    const surface = guest.surface();
    const [width, height] =
      'videoWidth' in surface ? [surface.videoWidth, surface.videoHeight] : [surface.width, surface.height];
    if (width === 0 || height === 0) return;
    // The larger scale fills the frame and crops the rest: 640 by 480 is doubled to 1280 by 960
    // and loses 120 pixels at the top and at the bottom.
    const scale = Math.max(WIDTH / width, HEIGHT / height);
    context.drawImage(
      quickToDraw(surface) ?? surface,
      (WIDTH - width * scale) / 2,
      (HEIGHT - height * scale) / 2,
      width * scale,
      height * scale,
    );
  }
}
