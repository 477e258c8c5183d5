import { stopTracks } from '../../shell/engine/live-track.ts';
import { isLive } from '../engine/mixer-input.ts';

/** Microphones that sing, for the orders of events that a sound server can't be made to keep. */
export class Booth extends EventTarget {
  readonly context = new AudioContext();
  readonly #channels: number;
  readonly plugged = new Set(['desk', 'radio']);
  readonly opened: { readonly id: string; readonly stream: MediaStream }[] = [];

  /** Of each microphone; each sings the tone. */
  constructor(channels = 2) {
    super();
    this.#channels = channels;
  }

  get open(): readonly string[] {
    return this.opened.filter(({ stream }) => isLive(stream)).map(({ id }) => id);
  }

  singer(): MediaStream {
    const tone = new OscillatorNode(this.context);
    const cable = new ChannelMergerNode(this.context, { numberOfInputs: this.#channels });
    for (let channel = 0; channel < this.#channels; channel += 1) tone.connect(cable, 0, channel);
    const microphone = new MediaStreamAudioDestinationNode(this.context, { channelCount: this.#channels });
    cable.connect(microphone);
    tone.start();
    return microphone.stream;
  }

  async enumerateDevices() {
    return [...this.plugged].map((deviceId) => ({ deviceId, kind: 'audioinput', label: deviceId }) as MediaDeviceInfo);
  }

  async getUserMedia(wish?: MediaStreamConstraints) {
    const id = /"exact":"(\w+)"/.exec(JSON.stringify(wish))?.[1] ?? 'desk';
    if (!this.plugged.has(id)) throw new DOMException('Requested device not found', 'NotFoundError');
    const stream = this.singer();
    this.opened.push({ id, stream });
    return stream;
  }

  pull(id: string): void {
    this.plugged.delete(id);
    for (const one of this.opened) if (one.id === id) stopTracks(one.stream);
  }

  plug(id: string): void {
    this.plugged.add(id);
  }
}
