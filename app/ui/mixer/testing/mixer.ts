import { Refusal } from '../../../shared/refusal.ts';
import { ConnectionDevicePrefs } from '../../shell/engine/connection-device-prefs.ts';
import type { Shell } from '../../shell/shell.ts';
import { ChannelStrip } from '../engine/channel-strip.ts';
import { Inputs } from '../engine/inputs.ts';
import { inSeries } from '../engine/insert-rack.ts';
import type { Mixer, MixerGraph } from '../engine/mixer.ts';
import type { AudioChannel } from '../model/channel.ts';
import { changeMixer } from '../operations/change-mixer.ts';

const UNPLUGGED = 'unplugged';

/** A sound card for tests in a browser: it plays a steady tone, and every device works but the one named `unplugged`. */
export class TestMixer implements Mixer {
  readonly context = new AudioContext();
  readonly inputs = new Inputs(new ConnectionDevicePrefs(undefined, ''));
  /** What the router was last given for each channel. */
  readonly patched = new Map<string, AudioChannel>();
  graph: MixerGraph | undefined;
  stereoStream: MediaStream | undefined;
  readonly mixMinus = new MediaStream();
  readonly #shell: Shell;
  #delay: Promise<void> | undefined;

  constructor(shell: Shell) {
    this.#shell = shell;
  }

  /** Devices answer what they are asked from now on only when the returned function is called. */
  holdNextRequests(): () => void {
    let answer = () => {};
    this.#delay = new Promise((resolve) => {
      answer = resolve;
    });
    return answer;
  }

  answerAtOnce(): void {
    this.#delay = undefined;
  }

  async startMixer(inputDeviceId = ''): Promise<boolean> {
    await this.#delay;
    if (inputDeviceId === UNPLUGGED) return false;
    const click = this.context.createGain();
    const { channels } = this.#shell.state.mixer;
    this.graph = {
      context: this.context,
      strips: new Map(channels.map((one) => [one.id, new ChannelStrip(this.context, one, inSeries([]), click)])),
      click,
      router: {
        ready: (channel) => this.#ready(channel),
        patch: (channel) => this.#patch(channel),
        mixMinus: () => this.mixMinus,
      },
      masterStream: this.#tone(0.5, 0.25),
    };
    this.#shell.run(changeMixer, { running: true, inputDeviceId });
    return true;
  }

  async ensureMixer(): Promise<boolean> {
    return this.graph !== undefined || this.startMixer(this.#shell.state.mixer.inputDeviceId);
  }

  async stopMixer(): Promise<void> {
    for (const track of this.graph?.masterStream.getTracks() ?? []) track.stop();
    this.graph = undefined;
    this.#shell.run(changeMixer, { running: false });
  }

  closeInputs(): void {}

  async startStereoCapture(stereoDeviceId: string): Promise<boolean> {
    await this.#delay;
    if (stereoDeviceId === UNPLUGGED) return false;
    this.stereoStream = this.#tone(0.1, 0.1);
    this.#shell.run(changeMixer, { stereoActive: true, stereoDeviceId });
    return true;
  }

  async stopStereoCapture(): Promise<void> {
    for (const track of this.stereoStream?.getTracks() ?? []) track.stop();
    this.stereoStream = undefined;
    this.#shell.run(changeMixer, { stereoActive: false });
  }

  reconcileMixerGraph(): void {}

  watchStereoStream(): () => void {
    return () => {};
  }

  async detectAudioDevices() {
    return this.#shell.state.mixer.inputDevices;
  }

  detectStereoInputs() {
    return this.detectAudioDevices();
  }

  close(): void {
    void this.context.close();
  }

  async #ready({ inputSource }: AudioChannel): Promise<void> {
    await this.#delay;
    if (inputSource === `device:${UNPLUGGED}`) throw new Refusal('Microphone not found');
  }

  async #patch(channel: AudioChannel): Promise<void> {
    await this.#ready(channel);
    this.patched.set(channel.id, channel);
  }

  /** 1 kHz, with these peaks. */
  #tone(...peaks: [left: number, right: number]): MediaStream {
    const { context } = this;
    const tone = new OscillatorNode(context, { frequency: 1000 });
    const sides = context.createChannelMerger(2);
    for (const [side, gain] of peaks.entries()) tone.connect(new GainNode(context, { gain })).connect(sides, 0, side);
    const output = context.createMediaStreamDestination();
    sides.connect(output);
    tone.start();
    return output.stream;
  }
}
