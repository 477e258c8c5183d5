import { stopTracks } from '../../shell/engine/live-track.ts';
import { isLive } from '../engine/mixer-input.ts';

/** Microphones that sing, for the orders of events that a sound server can't be made to keep. */
export class Booth extends EventTarget {
  readonly context = new AudioContext();
  readonly #channels: number;
  readonly #pitch: (singer: string, channel: number) => number;
  readonly #peak: number;
  readonly plugged = new Set(['desk', 'radio']);
  readonly opened: { readonly id: string; readonly stream: MediaStream }[] = [];

  /** `channels`: of each microphone. `pitch`, in Hz, and `peak`: what is sung into them. */
  constructor(channels = 2, pitch: (singer: string, channel: number) => number = () => 440, peak = 1) {
    super();
    this.#channels = channels;
    this.#pitch = pitch;
    this.#peak = peak;
  }

  get open(): readonly string[] {
    return this.opened.filter(({ stream }) => isLive(stream)).map(({ id }) => id);
  }

  singer(name = '', channels = this.#channels): MediaStream {
    const cable = new ChannelMergerNode(this.context, { numberOfInputs: channels });
    for (let channel = 0; channel < channels; channel += 1) {
      const tone = new OscillatorNode(this.context, { frequency: this.#pitch(name, channel) });
      tone.connect(new GainNode(this.context, { gain: this.#peak })).connect(cable, 0, channel);
      tone.start();
    }
    const microphone = new MediaStreamAudioDestinationNode(this.context, { channelCount: channels });
    cable.connect(microphone);
    return microphone.stream;
  }

  async enumerateDevices() {
    return [...this.plugged].map((deviceId) => ({ deviceId, kind: 'audioinput', label: deviceId }) as MediaDeviceInfo);
  }

  async getUserMedia(wish?: MediaStreamConstraints) {
    const id = /"exact":"(\w+)"/.exec(JSON.stringify(wish))?.[1] ?? 'desk';
    if (!this.plugged.has(id)) throw new DOMException('Requested device not found', 'NotFoundError');
    const stream = this.singer(id);
    for (const track of stream.getAudioTracks()) {
      const settings = track.getSettings();
      track.getSettings = () => ({ ...settings, deviceId: id });
    }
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
