import { Endings } from '../../../shared/endings.ts';
import type { Troubles } from '../../shell/engine/troubles.ts';
import type { Signal } from '../../shell/signal.ts';
import { type AudioOutputDevice, isUsualOutput } from '../model/devices.ts';
import type { MonitorState } from './output-monitor.ts';

type Read<T> = Pick<Signal<T>, 'get' | 'subscribe'>;

const LOST = {
  sentence: 'The monitor output is missing: nothing is heard there',
  tone: 'warn',
  place: { workspace: 'audio', panel: 'audio-device' },
} as const;

/** A hall may hear its music by that output, and who runs the words has the mixer out of sight. Ends with the returned function. */
export function tellOfLostOutput(
  monitor: Read<Pick<MonitorState, 'enabled' | 'phase' | 'deviceId'>>,
  outputs: Read<readonly AudioOutputDevice[]>,
  { tell }: Pick<Troubles, 'tell'>,
): () => void {
  const follow = () => {
    const { enabled, phase, deviceId } = monitor.get();
    const present = outputs.get();
    const isWanted = enabled && phase !== 'on' && !isUsualOutput(deviceId);
    // Without any, the browser has not named them yet.
    const isLost = isWanted && present.length > 0 && !present.some((one) => one.deviceId === deviceId);
    tell('monitor-output', isLost ? [LOST] : []);
  };
  follow();
  return new Endings([monitor.subscribe(follow), outputs.subscribe(follow)]).end;
}
