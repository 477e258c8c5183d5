import { keep } from '../../../shared/keep.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { meterAnalyser } from '../../audio/analyser-level.ts';
import type { ConnectionDevicePrefs } from '../../shell/engine/connection-device-prefs.ts';
import { stopTracks } from '../../shell/engine/live-track.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { Turns } from '../../shell/engine/turns.ts';
import type { Shell } from '../../shell/shell.ts';
import { Signal } from '../../shell/signal.ts';
import { streamAudioContextOptions } from '../../streaming/model/stream-audio.ts';
import { type DeviceNews, plain, warning } from '../model/device-news.ts';
import { type AudioInputDevice, counted, isNativeInput, usualInput } from '../model/devices.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { noteOpened } from '../operations/recall.ts';
import type { AudioDevices } from './audio-devices.ts';
import { keepRunning } from './keep-running.ts';
import { METER_MS, peakDbOf, silentLevels } from './levels.ts';
import { channelCountOf, streamInput } from './mixer-input.ts';

/** The two sides of a desk that does the mixing itself. It runs whatever the mixer does. */
export class StereoCapture {
  readonly levels = new Signal(silentLevels);
  /** Another one after every change of device. It is told before the last one ends. */
  readonly stream = new Signal<MediaStream | undefined>(undefined);
  readonly #shell: Shell;
  readonly #devices: AudioDevices;
  readonly #prefs: ConnectionDevicePrefs;
  #release: (() => void) | undefined;
  readonly #starts = new Turns();

  constructor(shell: Shell, devices: AudioDevices, prefs: ConnectionDevicePrefs) {
    this.#shell = shell;
    this.#devices = devices;
    this.#prefs = prefs;
  }

  async detect(): Promise<readonly AudioInputDevice[] | undefined> {
    const tell = (stereoStatus: DeviceNews) => void this.#shell.run(changeMixer, { stereoStatus });
    if (!this.#devices.platform) return tell(warning('Audio device detection is not available'));
    const listed = await this.#devices.askAndList().catch(() => undefined);
    if (!listed) return tell(warning('Allow audio permission, then detect stereo inputs again'));
    const inputs = listed.filter(({ deviceId }) => !isNativeInput(deviceId));
    const stereoDeviceId = this.#shell.state.mixer.stereoDeviceId || (usualInput(inputs) ?? '');
    this.#shell.run(changeMixer, { stereoDeviceId });
    tell(
      inputs.length > 0
        ? plain(`${counted(inputs.length, 'stereo audio input')} available`)
        : warning('No stereo audio inputs found'),
    );
    return inputs;
  }

  async start(deviceId: string): Promise<boolean> {
    const isNewest = this.#starts.take();
    let stream: MediaStream | undefined;
    try {
      refuseUnless(this.#devices.platform !== undefined, 'Stereo capture is not available in this browser');
      const options = streamAudioContextOptions(this.#shell.state.streaming.settings.audioSampleRate);
      stream = await this.#devices.capture(deviceId, 2, options.sampleRate);
      if (isNewest()) this.#install(stream, deviceId, new AudioContext(options));
      else stopTracks(stream);
      return isNewest();
    } catch (problem) {
      stopTracks(stream);
      if (!isNewest()) return false;
      const kept = this.#release ? ' / previous input kept' : '';
      const sentence = sentenceOf(problem, 'Stereo capture could not start') + kept;
      this.#shell.run(changeMixer, { stereoStatus: warning(sentence) });
      return false;
    }
  }

  stop(): void {
    this.#prefs.remember('stereo', this.#prefs.get('stereo').deviceId, false);
    this.close();
    this.#shell.run(changeMixer, { stereoActive: false, stereoStatus: plain('Stereo capture stopped') });
    this.#shell.run(noteOpened, 'stereo', false);
  }

  close(): void {
    this.#starts.take();
    this.#release?.();
    this.#release = undefined;
    this.stream.set(undefined);
    this.levels.set(silentLevels);
  }

  #install(stream: MediaStream, stereoDeviceId: string, context: AudioContext): void {
    keepRunning(context, () => this.#devices.outputsRenewed());
    const [track] = stream.getAudioTracks();
    const input = streamInput(context, stream, true);
    const analyserOf = (side: number) => {
      const analyser = meterAnalyser(context, METER_MS);
      input.connect(analyser, Math.min(side, input.count - 1));
      return analyser;
    };
    const [left, right] = [analyserOf(0), analyserOf(1)];
    const read = () => this.levels.set(keep(this.levels.get(), { left: peakDbOf(left), right: peakDbOf(right) }));
    const metering = setInterval(read, METER_MS);
    track?.addEventListener('ended', () => {
      const sentence = 'Stereo input disconnected; waiting to reconnect';
      this.#shell.run(changeMixer, { stereoStatus: warning(sentence) });
      this.#shell.say(sentence);
    });

    const releasePrevious = this.#release;
    this.#release = () => {
      clearInterval(metering);
      input.close();
      context.close().catch(() => {});
    };
    this.#prefs.remember('stereo', stereoDeviceId || track?.getSettings().deviceId || 'default');
    this.stream.set(stream);
    const sides = channelCountOf(stream) > 1 ? 'L/R' : 'mono on L/R';
    const stereoStatus = plain(`${track?.label || 'Stereo input'} receiving ${sides}`);
    this.#shell.run(changeMixer, { stereoActive: true, stereoDeviceId, stereoStatus });
    releasePrevious?.();
  }
}
