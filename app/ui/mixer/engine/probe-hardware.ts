/*
 * Counts the inputs of the chosen device and puts the number, with a sentence for the operator,
 * into the mixer's state. An ASIO device is asked through its driver, a browser device by a short
 * capture, and another native input by starting the mixer on it. A failure changes the status and
 * leaves the last count.
 */
import { refuseUnless } from '../../../shared/refusal.ts';
import { stopTracks } from '../../shell/engine/live-track.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Shell } from '../../shell/shell.ts';
import { type DeviceNews, plain, warning } from '../model/device-news.ts';
import { counted, isAsio, isNativeInput } from '../model/devices.ts';
import { changeMixer, noteInputCount } from '../operations/change-mixer.ts';
import type { AudioDevices } from './audio-devices.ts';
import type { Mixer } from './mixer.ts';
import { channelCountOf, MOST_BROWSER_INPUTS } from './mixer-input.ts';

type Finding = { readonly count: number; readonly status: DeviceNews };

/** Finds out how many inputs the chosen device has. */
export async function probeAudioHardware(shell: Shell, mixer: Mixer, devices: AudioDevices): Promise<void> {
  const deviceId = shell.state.mixer.inputDeviceId;
  const asio = isAsio(deviceId);
  // A shared native input tells it only by running.
  if (!asio && isNativeInput(deviceId)) return void (await mixer.startMixer(deviceId));
  try {
    const { count, status } = await (asio ? askDriver(devices, deviceId) : askBrowser(shell, devices, deviceId));
    // The id was read before the wait, so the count is noted for the device that was asked, even
    // if another is chosen meanwhile.
    shell.run(noteInputCount, deviceId, count);
    shell.run(changeMixer, { hardwareInputs: count, status });
  } catch (problem) {
    const otherwise = asio ? 'ASIO driver unavailable' : 'Hardware probe failed';
    shell.run(changeMixer, { status: warning(sentenceOf(problem, otherwise)) });
  }
}

async function askDriver(devices: AudioDevices, deviceId: string): Promise<Finding> {
  const { channels, sampleRate } = await devices.probeAsio(deviceId);
  const words = `ASIO driver: ${channels} inputs at ${sampleRate} Hz; capture has not started`;
  return { count: channels, status: warning(words) };
}

async function askBrowser(shell: Shell, devices: AudioDevices, deviceId: string): Promise<Finding> {
  refuseUnless(devices.platform !== undefined, 'This browser cannot probe audio hardware');
  // Asks for the most inputs a browser may give; the count is then read from the stream that
  // really came.
  const stream = await devices.capture(deviceId, MOST_BROWSER_INPUTS, shell.state.streaming.settings.audioSampleRate);
  try {
    const count = channelCountOf(stream);
    const label = stream.getAudioTracks()[0]?.label || 'Selected hardware';
    // Listed while the capture is live, since a browser may withhold device names without one. If
    // this fails, `finally` still frees the device.
    await devices.list();
    return { count, status: plain(`${label} reports ${counted(count, 'input channel')} to the browser`) };
  } finally {
    stopTracks(stream);
  }
}
