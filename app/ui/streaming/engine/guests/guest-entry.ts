import type { GuestMember, GuestPeerSignal } from '../../../../shared/guest-room.ts';
import { TreatedPicture } from '../../../video/engine/treated-picture.ts';
import { type ColorSettings, treatmentOf } from '../../../video/model/treatment.ts';
import { createGuestPeer, type GuestPeer } from './guest-peer.ts';

/** What a guest's page asks of the camera. */
const LARGEST = { width: 1280, height: 720 };

type Line = {
  readonly iceServers: RTCIceServer[];
  send(signal: GuestPeerSignal): Promise<unknown>;
  /** Its state, its stream or its surface is another. */
  changed(): void;
};

/** One connection to one guest. "Reconnect" makes a new one. */
export class GuestEntry {
  readonly member: GuestMember;
  readonly peer: GuestPeer;
  /** On no page, and always playing: a call's sound is silent in an audio graph unless an element plays it. */
  readonly video = Object.assign(document.createElement('video'), { muted: true, playsInline: true });
  state: RTCPeerConnectionState = 'connecting';
  hasBeenConnected = false;
  /** On air, in the stream's grid. */
  live = false;
  /** Shown as a background or in a layer. */
  backgroundLive = false;
  stream: MediaStream | undefined;
  /** The picture with its grade, LUT and key, while there are any. */
  surface: HTMLCanvasElement | undefined;
  readonly #line: Line;
  #colors: ColorSettings = {};
  #treated: TreatedPicture | undefined;

  constructor(member: GuestMember, line: Line) {
    this.member = member;
    this.#line = line;
    this.peer = createGuestPeer(
      line.iceServers,
      line.send,
      (stream) => {
        this.stream = stream;
        this.video.srcObject = stream;
        // It is refused only when the next track has come meanwhile.
        this.video.play().catch(() => {});
        line.changed();
      },
      (state) => {
        this.state = state;
        this.hasBeenConnected ||= state === 'connected';
        line.changed();
      },
    );
  }

  /** Can be brought on air. */
  get isReady(): boolean {
    return this.state === 'connected' && this.stream !== undefined;
  }

  get colors(): ColorSettings {
    return this.#colors;
  }

  /** The guest sends picture and sound, and gets only this sound. */
  call(heard: MediaStream): Promise<void> {
    const { pc } = this.peer;
    pc.addTransceiver('video', { direction: 'recvonly' });
    for (const track of heard.getAudioTracks()) pc.addTrack(track, heard);
    return this.peer.offer();
  }

  treat(colors: ColorSettings): void {
    this.#colors = colors;
    const treatment = treatmentOf(colors);
    if (!treatment) this.#endTreatment();
    else {
      this.#treated ??= this.#beginTreatment();
      this.#treated.update(treatment, LARGEST);
    }
  }

  close(): void {
    this.peer.close();
    this.video.srcObject = null;
    this.#endTreatment();
  }

  #beginTreatment(): TreatedPicture {
    const canvas = document.createElement('canvas');
    this.surface = canvas;
    return new TreatedPicture(
      canvas,
      () => this.video,
      (covers) => {
        this.surface = covers ? canvas : undefined;
        this.#line.changed();
      },
    );
  }

  #endTreatment(): void {
    this.#treated?.close();
    this.#treated = undefined;
    this.surface = undefined;
  }
}
