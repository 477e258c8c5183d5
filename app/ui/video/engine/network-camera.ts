import type { FrameBridge } from '../../../shared/bridge.ts';
import { Refusal, refusalCodeOf } from '../../../shared/refusal.ts';
import { tellConsole } from './color-trouble.ts';
import { decodeFrame, keepPulling } from './host-frames.ts';

const [WIDTH, HEIGHT] = [1280, 720];
const PATIENCE_MS = 4000;
const [FIRST_PAUSE_MS, LONGEST_PAUSE_MS] = [1000, 8000];

const LOST = 'A network camera gives no picture. It comes back by itself once the camera answers.';

const notices = new WeakMap<MediaStream, string>();

/** What a network camera has written in place of its picture. Empty while it shows one, and for every other camera. */
export const cameraNotice = (stream: MediaStream): string => notices.get(stream) ?? '';

/** `stop` ends what feeds the stream. */
export type OpenCamera = { readonly stream: MediaStream; stop?(): void };

/** It is there at once, and no trouble ends it: the picture says what is wrong, and the camera is asked again. */
export function openNetworkCameraStream(deviceId: string, host = window.corvellanFrames): OpenCamera {
  if (!host) throw new Refusal('Network cameras require the installed Corvellan app.');
  const canvas = Object.assign(document.createElement('canvas'), { width: WIDTH, height: HEIGHT });
  const context = canvas.getContext('2d', { alpha: false });
  if (!context) throw new Refusal('Camera surface unavailable.');
  const stream = canvas.captureStream();
  let wasLost = false;
  const note = (words: string): void => {
    const isLost = words !== '' && (wasLost || notices.get(stream) === '');
    notices.set(stream, words);
    if (isLost !== wasLost) tellConsole(deviceId, isLost ? LOST : '');
    wasLost = isLost;
  };
  const camera = new NetworkCamera(deviceId.slice('ptz:'.length), host, context, note);
  return { stream, stop: () => camera.stop() };
}

function wordsFor(problem: unknown): string {
  const code = refusalCodeOf(problem);
  if (code === 'camera-without-video') return 'No network video — enable RTSP on camera';
  return code === 'camera-not-connected'
    ? 'Camera offline — reconnect in PTZ cameras'
    : 'Network camera offline — reconnecting…';
}

class NetworkCamera {
  readonly #id: string;
  readonly #host: FrameBridge;
  readonly #context: CanvasRenderingContext2D;
  readonly #onNotice: (words: string) => void;
  readonly #stop = new AbortController();
  #lease: string | undefined;
  #sequence = 0;
  #lastFrame = 0;
  #pause = FIRST_PAUSE_MS;

  constructor(id: string, host: FrameBridge, context: CanvasRenderingContext2D, onNotice: (words: string) => void) {
    this.#id = id;
    this.#host = host;
    this.#context = context;
    this.#onNotice = onNotice;
    this.#say('Connecting network camera…');
    // The last release is for a lease that came after the stop.
    void keepPulling(this.#stop.signal, () => this.#pull().catch((problem) => this.#fail(problem))).then(() =>
      this.#release(),
    );
  }

  stop(): void {
    this.#stop.abort();
    this.#release();
  }

  async #pull(): Promise<undefined> {
    const lease = this.#lease ?? (await this.#open());
    const { sequence, frame } = await this.#host.cameraVideo({ op: 'frame', lease, sequence: this.#sequence });
    if (frame) {
      this.#draw(await decodeFrame(frame, 'image/jpeg'));
      this.#sequence = sequence;
      this.#lastFrame = performance.now();
      this.#pause = FIRST_PAUSE_MS;
    } else if (performance.now() - this.#lastFrame > PATIENCE_MS) {
      this.#say('Waiting for network camera…');
    }
  }

  async #open(): Promise<string> {
    const { lease } = await this.#host.cameraVideo({ op: 'open', id: this.#id });
    this.#lease = lease;
    this.#sequence = 0;
    this.#lastFrame = performance.now();
    return lease;
  }

  #fail(problem: unknown): number {
    this.#release();
    this.#say(wordsFor(problem));
    const pause = this.#pause;
    this.#pause = Math.min(LONGEST_PAUSE_MS, 2 * pause);
    return pause;
  }

  #release(): void {
    if (this.#lease) this.#host.cameraVideo({ op: 'release', lease: this.#lease }).catch(() => {});
    this.#lease = undefined;
  }

  #draw(image: ImageBitmap): void {
    const scale = Math.min(WIDTH / image.width, HEIGHT / image.height);
    const [width, height] = [image.width * scale, image.height * scale];
    this.#fill('#000');
    this.#context.drawImage(image, (WIDTH - width) / 2, (HEIGHT - height) / 2, width, height);
    image.close();
    this.#onNotice('');
  }

  /** Part of the camera's picture, also on air: a frozen preacher would be taken for a live one. */
  #say(words: string): void {
    this.#fill('#111827');
    Object.assign(this.#context, { fillStyle: '#e5e7eb', font: '28px sans-serif', textAlign: 'center' });
    this.#context.fillText(words, WIDTH / 2, HEIGHT / 2);
    this.#onNotice(words);
  }

  #fill(color: string): void {
    this.#context.fillStyle = color;
    this.#context.fillRect(0, 0, WIDTH, HEIGHT);
  }
}
