import type { ConnectionDevicePrefs } from '../../shell/engine/connection-device-prefs.ts';
import type { Trouble } from '../../shell/model/trouble.ts';
import type { State } from '../../state.ts';
import { streamAudioSourceOf } from '../../streaming/model/stream-audio.ts';
import { isOnAir } from '../../streaming/model/streaming-state.ts';
import { deviceOfSource } from '../model/devices.ts';
import type { MixerEngine } from './mixer-engine.ts';
import { isLive } from './mixer-input.ts';

const place = { workspace: 'audio', panel: 'audio-mixer' } as const;

/** What is wanted, and gives no sound; and on air, what the operator may have forgotten to open again. */
export function lostInputs(
  { mixer: { channels }, streaming }: State,
  mixer: MixerEngine,
  prefs: ConnectionDevicePrefs,
): readonly Trouble[] {
  const { main, channels: standings } = mixer.inputs.standings.get();
  const lost: string[] = [];
  if (main === 'missing') lost.push('Main sound input is missing');
  if (prefs.get('stereo').enabled && !isLive(mixer.stereoStream)) lost.push('Stereo input is missing');
  for (const { id, name, inputSource } of channels) {
    const isCutOff = standings[id] === 'missing' && deviceOfSource(inputSource) !== undefined;
    if (isCutOff) lost.push(`${name} has no sound: its device is missing`);
  }
  const isHeard = isOnAir(streaming) && streamAudioSourceOf(streaming.settings) === 'master-bus';
  const closed = isHeard && main === 'closed' ? ['Main sound input is closed: Reconnect Input opens it'] : [];
  return [
    ...lost.map((sentence) => ({ sentence, tone: 'error', place }) as const),
    ...closed.map((sentence) => ({ sentence, tone: 'warn', place }) as const),
  ];
}
