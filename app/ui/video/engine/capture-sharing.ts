import { asRecord } from '../../../shared/record.ts';
import { stopTracks } from '../../shell/engine/live-track.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { loopbackIceServers } from './loopback-ice.ts';

// A capture lives in the window that asked for it. Every other window of this computer gets it over a peer connection,
// which the two arrange on a broadcast channel.

const CHANNEL = 'corvellan-screen-capture-video-v1';
const UPKEEP_MS = 2000;
/** A receiver that was silent for so long has gone without a word. */
const SILENCE_MS = 15_000;
const MOST_CANDIDATES = 64;

export type StreamListener = (stream: MediaStream | undefined) => void;

type Message = { readonly to?: string; readonly key: string } & (
  | { readonly type: 'request' | 'available'; readonly id: string }
  | { readonly type: 'offer' | 'answer'; readonly sdp: RTCSessionDescriptionInit }
  | { readonly type: 'ice'; readonly candidate: RTCIceCandidateInit }
  | { readonly type: 'ping' | 'bye' | 'ended' }
);

type Heard = Message & { readonly from: string };

type End = { pc?: RTCPeerConnection; ice: RTCIceCandidateInit[]; at: number };
type Receiver = End & { readonly id: string; readonly users: Set<StreamListener>; key: string; stream?: MediaStream };
type Sender = End & { readonly id: string; readonly to: string; readonly pc: RTCPeerConnection };

/** Only our own windows can post here; what the browser can't use of a message, it refuses by itself. */
function isHeard(value: unknown): value is Heard {
  const { type, from, key = '', id = '' } = asRecord(value);
  const isShort = (text: unknown, longest: number) => typeof text === 'string' && text.length <= longest;
  return typeof type === 'string' && typeof from === 'string' && isShort(key, 100) && isShort(id, 200);
}

async function addCandidate(end: End, candidate: RTCIceCandidateInit): Promise<void> {
  if (end.pc?.remoteDescription) await end.pc.addIceCandidate(candidate);
  else if (end.ice.length < MOST_CANDIDATES) end.ice.push(candidate);
}

async function accept(end: End, pc: RTCPeerConnection, sdp: RTCSessionDescriptionInit): Promise<void> {
  await pc.setRemoteDescription(sdp);
  for (const candidate of end.ice.splice(0)) await pc.addIceCandidate(candidate);
}

export class CaptureVideoSharing {
  readonly #self = randomUuid();
  readonly #streamOf: (id: string) => MediaStream | undefined;
  readonly #receivers = new Map<string, Receiver>();
  readonly #senders = new Map<string, Sender>();
  readonly #published = new Set<string>();
  #open: { readonly channel: BroadcastChannel; readonly upkeep: ReturnType<typeof setInterval> } | undefined;

  constructor(streamOf: (id: string) => MediaStream | undefined) {
    this.#streamOf = streamOf;
  }

  /** After this window's stream of that capture changed. */
  publish(id: string): void {
    const track = this.#trackOf(id);
    if (track) this.#published.add(id);
    else this.#published.delete(id);
    for (const [key, sender] of this.#senders) {
      if (sender.id !== id) continue;
      const end = () => {
        this.#post({ type: 'ended', to: sender.to, key });
        this.#dropSender(key);
      };
      if (track) sender.pc.getSenders()[0]?.replaceTrack(track).catch(end);
      else end();
    }
    if (track) this.#post({ type: 'available', id, key: '' });
    this.#closeIfIdle();
  }

  /** Tells the capture of another window, now and whenever it changes. Ends with the returned function. */
  acquire(id: string, listener: StreamListener): () => void {
    const known = this.#receivers.get(id);
    const receiver = known ?? { id, key: randomUuid(), users: new Set(), ice: [], at: 0 };
    this.#receivers.set(id, receiver);
    if (!known) this.#request(receiver);
    receiver.users.add(listener);
    listener(receiver.stream);
    return () => {
      if (!receiver.users.delete(listener) || receiver.users.size > 0) return;
      this.#post({ type: 'bye', key: receiver.key });
      this.#tearDown(receiver);
      this.#receivers.delete(id);
      this.#closeIfIdle();
    };
  }

  #trackOf(id: string): MediaStreamTrack | undefined {
    return this.#streamOf(id)
      ?.getVideoTracks()
      .find(({ readyState }) => readyState === 'live');
  }

  #post(message: Message): void {
    if (!this.#open) {
      const channel = new BroadcastChannel(CHANNEL);
      // A message that can't be applied is dropped: the receiver asks again.
      channel.onmessage = ({ data }) => void (isHeard(data) && this.#hear(data).catch(() => {}));
      this.#open = { channel, upkeep: setInterval(() => this.#keepUp(), UPKEEP_MS) };
    }
    this.#open.channel.postMessage({ ...message, from: this.#self });
  }

  #closeIfIdle(): void {
    if (this.#receivers.size + this.#senders.size + this.#published.size > 0) return;
    clearInterval(this.#open?.upkeep);
    this.#open?.channel.close();
    this.#open = undefined;
  }

  #keepUp(): void {
    const now = performance.now();
    for (const receiver of this.#receivers.values()) {
      this.#post({ type: 'ping', key: receiver.key });
      if (!receiver.pc && now - receiver.at > UPKEEP_MS) this.#request(receiver);
    }
    for (const [key, { at }] of this.#senders) if (now - at > SILENCE_MS) this.#dropSender(key);
    this.#closeIfIdle();
  }

  #request(receiver: Receiver): void {
    receiver.at = performance.now();
    this.#post({ type: 'request', id: receiver.id, key: receiver.key });
  }

  async #hear(message: Heard): Promise<void> {
    if (message.to !== undefined && message.to !== this.#self) return;
    if (message.type === 'available') {
      const waiting = this.#receivers.get(message.id);
      return void (waiting && !waiting.pc && this.#request(waiting));
    }
    const sender = this.#senders.get(message.key);
    if (message.type === 'request') return sender ? undefined : this.#offer(message.id, message);
    if (sender?.to === message.from) return this.#hearReceiver(sender, message);
    const receiver = [...this.#receivers.values()].find(({ key }) => key === message.key);
    if (receiver) return this.#hearSender(receiver, message);
  }

  async #hearReceiver(sender: Sender, message: Heard): Promise<void> {
    if (message.type === 'ping') sender.at = performance.now();
    if (message.type === 'bye') this.#dropSender(message.key);
    if (message.type === 'answer') await accept(sender, sender.pc, message.sdp);
    if (message.type === 'ice') await addCandidate(sender, message.candidate);
  }

  async #hearSender(receiver: Receiver, message: Heard): Promise<void> {
    if (message.type === 'ended') this.#tearDown(receiver);
    if (message.type === 'offer') await this.#answer(receiver, message.sdp, message);
    if (message.type === 'ice') await addCandidate(receiver, message.candidate);
  }

  #connect({ from: to, key }: Heard): RTCPeerConnection {
    const pc = new RTCPeerConnection({ iceServers: loopbackIceServers() });
    pc.onicecandidate = ({ candidate }) =>
      candidate && this.#post({ type: 'ice', to, key, candidate: candidate.toJSON() });
    return pc;
  }

  async #describe(pc: RTCPeerConnection, type: 'offer' | 'answer', { from: to, key }: Heard): Promise<void> {
    await pc.setLocalDescription();
    if (pc.localDescription) this.#post({ type, to, key, sdp: pc.localDescription.toJSON() });
  }

  async #offer(id: string, request: Heard): Promise<void> {
    const track = this.#trackOf(id);
    if (!track) return;
    const pc = this.#connect(request);
    this.#senders.set(request.key, { id, to: request.from, pc, ice: [], at: performance.now() });
    pc.addTrack(track);
    await this.#describe(pc, 'offer', request);
  }

  async #answer(receiver: Receiver, sdp: RTCSessionDescriptionInit, offer: Heard): Promise<void> {
    const { ice } = receiver;
    this.#tearDown(receiver);
    const pc = this.#connect(offer);
    Object.assign(receiver, { pc, ice });
    pc.ontrack = ({ track }) => this.#show(receiver, new MediaStream([track]));
    pc.onconnectionstatechange = () => {
      if (!['failed', 'disconnected'].includes(pc.connectionState)) return;
      // The sender ignores a key that it believes to serve.
      this.#post({ type: 'bye', key: receiver.key });
      receiver.key = randomUuid();
      this.#tearDown(receiver);
    };
    await accept(receiver, pc, sdp);
    await this.#describe(pc, 'answer', offer);
  }

  #show(receiver: Receiver, stream: MediaStream | undefined): void {
    receiver.stream = stream;
    for (const listener of [...receiver.users]) listener(stream);
  }

  #tearDown(receiver: Receiver): void {
    receiver.pc?.close();
    stopTracks(receiver.stream);
    receiver.pc = undefined;
    receiver.ice = [];
    this.#show(receiver, undefined);
  }

  #dropSender(key: string): void {
    this.#senders.get(key)?.pc.close();
    this.#senders.delete(key);
  }
}
