import type { ConnectionDevicePrefs } from '../../shell/engine/connection-device-prefs.ts';
import type { Trouble } from '../../shell/model/trouble.ts';
import type { State } from '../../state.ts';
import { deviceOfSource } from '../model/devices.ts';
import type { MixerEngine } from './mixer-engine.ts';
import { isLive } from './mixer-input.ts';

/** What was started and not stopped, and gives no sound. */
export function lostInputs(
  { mixer: { channels } }: State,
  mixer: MixerEngine,
  prefs: ConnectionDevicePrefs,
): readonly Trouble[] {
  const router = mixer.graph?.router;
  const lost: string[] = [];
  if (mixer.inputLost || (prefs.get('audio').enabled && !router?.get('primary')?.alive)) {
    lost.push('Main sound input is missing');
  }
  if (prefs.get('stereo').enabled && !isLive(mixer.stereoStream)) lost.push('Stereo input is missing');
  for (const { name, armed, inputSource } of channels) {
    const isCutOff = armed && deviceOfSource(inputSource) !== undefined && router?.needsReconnect(inputSource);
    if (isCutOff) lost.push(`${name} has no sound: its device is missing`);
  }
  return lost.map((sentence) => ({
    sentence,
    tone: 'error',
    place: { workspace: 'audio', panel: 'audio-device' },
  }));
}
