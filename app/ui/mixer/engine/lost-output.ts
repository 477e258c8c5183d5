import { Endings } from '../../../shared/endings.ts';
import type { Troubles } from '../../shell/engine/troubles.ts';
import type { Trouble } from '../../shell/model/trouble.ts';
import type { Signal } from '../../shell/signal.ts';
import { type AudioOutputSettings, isOutputLost } from '../model/audio-output.ts';
import type { AudioOutputDevice } from '../model/devices.ts';

type Read<T> = Pick<Signal<T>, 'get' | 'subscribe'>;

/**
 * A hall may hear its music by that output, and who runs the words has the mixer out of sight. `open` shows the
 * mixer, in which the master stands. Ends with the returned function.
 */
export function tellOfLostOutput(
  monitor: Read<Pick<AudioOutputSettings, 'enabled' | 'deviceId'>>,
  outputs: Read<readonly AudioOutputDevice[]>,
  { tell }: Pick<Troubles, 'tell'>,
  open?: () => void,
): () => void {
  const lost: Trouble = {
    sentence: 'The monitor output is missing: nothing is heard there',
    tone: 'warn',
    place: { workspace: 'audio', panel: 'audio-master', open },
  };
  const follow = () => tell('monitor-output', isOutputLost(monitor.get(), outputs.get()) ? [lost] : []);
  follow();
  return new Endings([monitor.subscribe(follow), outputs.subscribe(follow)]).end;
}
