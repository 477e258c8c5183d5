import { vi } from 'vitest';

export class Track extends EventTarget {
  readyState = 'live';
  readonly enabled = true;
  readonly label = 'Desk';
  readonly kind: string;
  constructor(kind: string) {
    super();
    this.kind = kind;
  }
  getSettings = () => ({ deviceId: 'desk', channelCount: 8 });
  clone = () => new Track(this.kind);
  stop(): void {
    this.readyState = 'ended';
  }
  /** As when somebody pulls its plug. */
  end(): void {
    this.stop();
    this.dispatchEvent(new Event('ended'));
  }
}

export class Stream extends EventTarget {
  readonly #tracks: Track[];
  constructor(tracks: readonly Track[] = []) {
    super();
    this.#tracks = [...tracks];
  }
  addTrack(track: Track): void {
    this.#tracks.push(track);
  }
  getTracks = () => [...this.#tracks];
  getAudioTracks = () => this.#tracks.filter(({ kind }) => kind === 'audio');
  getVideoTracks = () => this.#tracks.filter(({ kind }) => kind === 'video');
}

/** A line to somebody who answers at once, with picture and sound. */
class Line {
  connectionState = 'new';
  ontrack: ((event: { track: Track }) => void) | null = null;
  onconnectionstatechange: (() => void) | null = null;
  addTransceiver(): void {}
  addTrack(): void {}
  createOffer = async () => ({ type: 'offer', sdp: '' });
  async setLocalDescription(): Promise<void> {
    setTimeout(() => {
      for (const kind of ['audio', 'video']) this.ontrack?.({ track: new Track(kind) });
      this.#turn('connected');
    });
  }
  /** As when a guest's telephone loses the network. */
  fail(): void {
    this.#turn('failed');
  }
  close(): void {
    this.connectionState = 'closed';
  }
  #turn(state: string): void {
    this.connectionState = state;
    this.onconnectionstatechange?.();
  }
}

/** An output that plays whatever it is given. */
class Player extends EventTarget {
  srcObject: unknown = null;
  volume = 1;
  async play(): Promise<void> {}
  pause(): void {}
}

/** Nobody else listens. */
class SilentChannel extends EventTarget {
  postMessage(): void {}
  close(): void {}
}

/**
 * As much of a page as the areas' engines ask for at their start, so that they run in Node. Nothing is drawn or heard, and
 * only the test moves the clock.
 */
export function standInForPage(): void {
  vi.useFakeTimers({
    now: Date.UTC(2026, 0, 4, 9),
    toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval', 'Date', 'performance'],
  });
  const events = new EventTarget();
  const document = Object.assign(new EventTarget(), {
    visibilityState: 'visible',
    hidden: false,
    querySelectorAll: () => [],
    createElement: () => Object.assign(new EventTarget(), { play: async () => {}, srcObject: null }),
  });
  const page = {
    document,
    location: new URL('https://console.test/'),
    navigator: {},
    requestAnimationFrame: (draw: (at: number) => void) => setTimeout(() => draw(performance.now()), 16),
    cancelAnimationFrame: clearTimeout,
    addEventListener: events.addEventListener.bind(events),
    removeEventListener: events.removeEventListener.bind(events),
    dispatchEvent: events.dispatchEvent.bind(events),
    Audio: Player,
    MediaStream: Stream,
    RTCPeerConnection: Line,
    BroadcastChannel: SilentChannel,
  };
  for (const [name, value] of Object.entries(page)) vi.stubGlobal(name, value);
  vi.stubGlobal('window', globalThis);
}

/** What was under way may still look for its page, which stays. */
export function endPage(): void {
  vi.clearAllTimers();
  vi.useRealTimers();
}
