import { Endings } from '../../../shared/endings.ts';
import type { Troubles } from '../../shell/engine/troubles.ts';
import type { Signal } from '../../shell/signal.ts';
import { type AudioOutputSettings, isOutputLost } from '../model/audio-output.ts';
import type { AudioOutputDevice } from '../model/devices.ts';

type Read<T> = Pick<Signal<T>, 'get' | 'subscribe'>;

const LOST = {
  sentence: 'The monitor output is missing: nothing is heard there',
  tone: 'warn',
  place: { workspace: 'audio', panel: 'audio-device' },
} as const;

/** A hall may hear its music by that output, and who runs the words has the mixer out of sight. Ends with the returned function. */
export function tellOfLostOutput(
  monitor: Read<Pick<AudioOutputSettings, 'enabled' | 'deviceId'>>,
  outputs: Read<readonly AudioOutputDevice[]>,
  { tell }: Pick<Troubles, 'tell'>,
): () => void {
  const follow = () => tell('monitor-output', isOutputLost(monitor.get(), outputs.get()) ? [LOST] : []);
  follow();
  return new Endings([monitor.subscribe(follow), outputs.subscribe(follow)]).end;
}
