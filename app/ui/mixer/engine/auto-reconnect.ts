/*
 * Keeps checking whether devices that the operator wants are present, and restarts the inputs that
 * have gone. A timer, the browser's device event and changes in state all lead to the same check,
 * of which one runs at a time. A check lists the devices, starts the main and stereo inputs if
 * due, then patches single channels, and finally reports what is still lost.
 */
import { Endings } from '../../../shared/endings.ts';
import { poll } from '../../../shared/waiting.ts';
import type { ConnectionDevicePrefs } from '../../shell/engine/connection-device-prefs.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Troubles } from '../../shell/engine/troubles.ts';
import { isTabShown } from '../../shell/model/tabs.ts';
import type { Shell } from '../../shell/shell.ts';
import type { State } from '../../state.ts';
import { isOnAir } from '../../streaming/model/streaming-state.ts';
import { warning } from '../model/device-news.ts';
import { deviceOfSource, isAsio } from '../model/devices.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import type { AudioDevices } from './audio-devices.ts';
import { patchChannelInputs, settleInputFailure } from './channel-inputs.ts';
import { lostInputs } from './lost-inputs.ts';
import type { MixerEngine } from './mixer-engine.ts';
import { isLive } from './mixer-input.ts';

const CHECK_MS = 5000;

/** Hiding both tabs rests the devices, unless somebody depends on them. */
export const audioServiceNeeded = ({ workspace, streaming, mixer }: State): boolean =>
  isTabShown(workspace, 'audio') ||
  isTabShown(workspace, 'streaming') ||
  isOnAir(streaming) ||
  streaming.guests.length > 0 ||
  streaming.guestRoomOpen ||
  mixer.running;

/** Brings back what the operator has started and not stopped, when its device is there. Ends with the returned function. */
export function autoReconnectDevices(
  shell: Shell,
  mixer: MixerEngine,
  devices: AudioDevices,
  prefs: ConnectionDevicePrefs,
  { tell }: Pick<Troubles, 'tell'>,
): () => void {
  const { platform } = devices;
  const { standings } = mixer.inputs;
  // Without media devices there is nothing to watch. The caller still gets a function to call at
  // the end.
  if (!platform) return () => {};
  let checking = false;
  let ended = false;

  async function reconnect(): Promise<void> {
    const present = new Set((await devices.list()).map(({ deviceId }) => deviceId));
    // Read anew after each wait, in which Stop may have been pressed.
    const isDue = (kind: 'audio' | 'stereo') =>
      !ended && prefs.get(kind).enabled && present.has(prefs.get(kind).deviceId);
    // A song may have started the mixer before the device was there.
    if (isDue('audio') && !mixer.hasMainInput) await mixer.startMixer(prefs.get('audio').deviceId);
    if (isDue('stereo') && !isLive(mixer.stereoStream)) await mixer.startStereoCapture(prefs.get('stereo').deviceId);

    // The starts above may have taken long enough for the service to end meanwhile; no channel is
    // patched after that.
    if (ended) return;
    // Has to come before the filter, which reads the standings to find the missing channels.
    mixer.lookAtInputs();
    const cutOff = shell.state.mixer.channels.filter(({ id, inputSource }) => {
      const deviceId = deviceOfSource(inputSource) ?? '';
      return standings.get().channels[id] === 'missing' && present.has(deviceId) && !isAsio(deviceId);
    });
    const stillOff = await patchChannelInputs(shell, mixer, cutOff);
    // The failure is settled only when all came back. With three channels cut off and one still
    // off, it stays.
    if (cutOff.length > 0 && stillOff.length === 0) settleInputFailure(shell);
  }

  // When nobody needs the devices, an empty list is told, so inputs at rest are not reported as
  // lost.
  const tellOfLost = () => tell('inputs', audioServiceNeeded(shell.state) ? lostInputs(shell.state, mixer, prefs) : []);

  async function check(): Promise<void> {
    // A call during a running check is dropped, not queued; the next poll comes within `CHECK_MS`
    // anyway.
    if (checking) return;
    if (!audioServiceNeeded(shell.state)) return tellOfLost();
    checking = true;
    try {
      await reconnect();
    } catch (problem) {
      // A failure ends only this round. It becomes the mixer's status, and the next check tries
      // again.
      const status = warning(`Waiting for saved audio input: ${sentenceOf(problem, 'device unavailable')}`);
      if (!ended) shell.run(changeMixer, { status });
    } finally {
      checking = false;
      if (!ended) tellOfLost();
    }
  }

  platform.addEventListener('devicechange', check);
  return new Endings([
    () => platform.removeEventListener('devicechange', check),
    poll(CHECK_MS, check),
    shell.watch(audioServiceNeeded, check),
    shell.watch(({ mixer }) => mixer.stereoActive, tellOfLost),
    shell.watch(({ streaming }) => isOnAir(streaming), tellOfLost),
    standings.subscribe(() => {
      // Reconnecting can change the standings itself. The running check tells of the lost inputs
      // when it finishes, so nothing is missed here.
      if (checking) return;
      // Nothing else tells when the browser's process for sound has ended.
      if (standings.get().main === 'missing') void check();
      else tellOfLost();
    }),
    () => {
      // Removing the listeners can't stop a check that is already waiting; this flag makes it
      // start and report nothing more afterwards.
      ended = true;
    },
  ]).end;
}
