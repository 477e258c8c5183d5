import type { DesktopBridge } from '../../../shared/bridge.ts';
import type { AsioCapabilities } from '../../../shared/native-capture.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { stopTracks } from '../../shell/engine/live-track.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import { Signal } from '../../shell/signal.ts';
import { plain, warning } from '../model/device-news.ts';
import {
  type AudioInputDevice,
  type AudioOutputDevice,
  counted,
  isAudioInputDevice,
  usualInput,
} from '../model/devices.ts';
import { changeMixer } from '../operations/change-mixer.ts';

export type PlatformDevices = Pick<
  MediaDevices,
  'enumerateDevices' | 'getUserMedia' | 'addEventListener' | 'removeEventListener'
>;

/** What the browser does for a call would ruin music. */
const untouched = { echoCancellation: false, noiseSuppression: false, autoGainControl: false };

/** How often a browser that has lost every device is given a new process for sound, and how much later each time. */
const MOST_RENEWALS = 5;
const RENEWAL_MS = 5000;

/** A device's own word on a failure, for the operator. */
export const asRefusal = (problem: unknown, fallback: string): unknown =>
  problem instanceof DOMException ? new Refusal(problem.message || fallback) : problem;

/** The computer's inputs and outputs. */
export class AudioDevices implements Engine {
  /** Told after every listing, also when nothing has changed. */
  readonly outputs = new Signal<readonly AudioOutputDevice[]>([]);
  /** Counts up when the browser plays again after its way to the outputs had ended. Audio elements stay silent. */
  readonly returns = new Signal(0);
  /** Absent on a page without a certificate. */
  readonly platform: PlatformDevices | undefined;
  readonly #shell: Shell;
  readonly #bridge: DesktopBridge | undefined;
  /** The host can't capture on this computer. The browser takes two channels of a device. */
  #isStereoOnly = false;
  /** Since there were devices last. Before the first one, there is nothing to bring back. */
  #renewals = MOST_RENEWALS;
  #renewedAt = 0;

  constructor(shell: Shell, platform: PlatformDevices | undefined, bridge?: DesktopBridge) {
    this.#shell = shell;
    this.platform = platform;
    this.#bridge = bridge;
  }

  /** Without an id, the system's usual input. */
  async capture(deviceId: string, channels: number, sampleRate?: number): Promise<MediaStream> {
    refuseUnless(this.platform !== undefined, 'Start the Corvellan native audio bridge to access hardware inputs');
    const chosen = deviceId ? { deviceId: { exact: deviceId } } : {};
    try {
      return await this.platform.getUserMedia({
        audio: { ...untouched, ...chosen, channelCount: { ideal: channels }, sampleRate },
      });
    } catch (problem) {
      throw asRefusal(problem, 'Device unavailable');
    }
  }

  /** Asks nothing: until the microphone is allowed, the browser names no device. Only by this does it notice a pulled one. */
  async list(): Promise<readonly AudioInputDevice[]> {
    const [all = [], native] = await Promise.all([this.platform?.enumerateDevices(), this.#nativeInputs()]);
    await this.#renewIfAllAreGone(all.filter(({ kind }) => kind !== 'videoinput').length);
    const named = (kind: MediaDeviceKind, word: string) =>
      all
        .filter((device) => device.kind === kind && device.deviceId !== '')
        .map(({ deviceId, label }, place) => ({ deviceId, label: label || `Audio ${word} ${place + 1}` }));
    const known = this.#shell.state.mixer.inputDevices;
    const countOf = (id: string) => known.find(({ deviceId }) => deviceId === id)?.inputChannels ?? 2;
    const inputs = named('audioinput', 'input').map((one) => ({ ...one, inputChannels: countOf(one.deviceId) }));
    const inputDevices = [...inputs, ...native];
    this.#shell.run(changeMixer, { inputDevices });
    this.outputs.set(named('audiooutput', 'output'));
    return inputDevices;
  }

  /** Lists with a short capture open, which is what asks for the microphone. */
  async askAndList(): Promise<readonly AudioInputDevice[]> {
    // Who has no microphone is told that there is none, not that it wasn't allowed.
    const asking = await this.platform?.getUserMedia({ audio: untouched }).catch((problem) => {
      if (problem instanceof DOMException && problem.name === 'NotFoundError') return undefined;
      throw problem;
    });
    try {
      return await this.list();
    } finally {
      stopTracks(asking);
    }
  }

  /** Nothing when it fails; the mixer's status says how it went. */
  async detectAudioDevices(): Promise<readonly AudioInputDevice[] | undefined> {
    const warn = (text: string) => void this.#shell.run(changeMixer, { status: warning(text) });
    if (!this.platform) return warn('Audio device discovery is not available in this browser');
    const inputs = await this.askAndList().catch(() => undefined);
    if (!inputs) return warn('Allow microphone/audio permission, then click Detect again');
    const { inputDeviceId, hardwareOutputs } = this.#shell.state.mixer;
    const outputs = this.outputs.get().length;
    const limit = this.#isStereoOnly ? '. On this computer each gives two channels at most' : '';
    this.#shell.run(changeMixer, {
      inputDeviceId: inputDeviceId || (usualInput(inputs) ?? ''),
      hardwareOutputs: Math.max(hardwareOutputs, outputs, 2),
      status:
        inputs.length === 0
          ? warning('No audio inputs detected')
          : plain(
              `${counted(inputs.length, 'audio input device')} and ${counted(outputs, 'output device')} detected${limit}`,
            ),
    });
    return inputs;
  }

  async probeAsio(deviceId: string): Promise<AsioCapabilities> {
    refuseUnless(this.#bridge !== undefined, 'ASIO requires Corvellan Desktop');
    return this.#bridge.windowsAudio({ op: 'asio-probe', deviceId });
  }

  outputsRenewed(): void {
    this.returns.set(this.returns.get() + 1);
  }

  close(): void {}

  /** The sound server may have ended, and be back in a moment: the browser finds only the one that it began with. */
  async #renewIfAllAreGone(present: number): Promise<void> {
    if (present > 0) this.#renewals = 0;
    if (present > 0 || this.#renewals >= MOST_RENEWALS) return;
    if (performance.now() - this.#renewedAt < RENEWAL_MS * this.#renewals) return;
    this.#renewals += 1;
    this.#renewedAt = performance.now();
    await this.#bridge?.renewSound().catch(() => {});
  }

  async #nativeInputs(): Promise<readonly AudioInputDevice[]> {
    try {
      const listed = await this.#bridge?.windowsAudio({ op: 'list' });
      this.#isStereoOnly = false;
      return Array.isArray(listed) ? listed.filter(isAudioInputDevice) : [];
    } catch {
      this.#isStereoOnly = true;
      return [];
    }
  }
}

export const audioDevices: EngineMaker<AudioDevices> = (shell, { bridge }) =>
  new AudioDevices(shell, globalThis.navigator?.mediaDevices, bridge);
