import type { Area } from '../../shell/area.ts';
import { connectionDevicePrefs } from '../../shell/engine/connection-device-prefs.ts';
import type { Engines } from '../../shell/engines.ts';
import { isTabShown } from '../../shell/model/tabs.ts';
import type { State } from '../../state.ts';
import { changeControl } from '../operations/change-control.ts';
import { midiPorts, NOT_GRANTED } from './midi-ports.ts';
import { parameterMidiMapper } from './parameter-midi-mapper.ts';
import { workspaceMidi } from './workspace-midi.ts';

/** For the workspace's commands and the controls on screen alike. The former tell if it fails. */
export function connectMidi(engines: Engines, unasked = false): void {
  void engines.get(workspaceMidi).connectWorkspaceMidi(unasked);
  engines
    .get(parameterMidiMapper)
    .connect()
    .catch(() => {});
}

const hasUseForMidi = ({ workspace }: State): boolean =>
  (['live', 'audio', 'streaming', 'compositor'] as const).some((id) => isTabShown(workspace, id));

/** Controllers work from the start, unless the operator has disconnected them or has said no: the question takes the keys. */
export const reconnectMidi: NonNullable<Area['start']> = (shell, { midi }, engines) => {
  const connectIf = (isOfUse: boolean) => {
    if (!midi || !isOfUse || !engines.get(connectionDevicePrefs).get('midi').enabled) return;
    if (engines.get(workspaceMidi).isWanted) return;
    if (engines.get(midiPorts).wasDeclined) shell.run(changeControl, { midiStatus: NOT_GRANTED });
    else connectMidi(engines, true);
  };
  connectIf(hasUseForMidi(shell.state));
  return shell.watch(hasUseForMidi, connectIf);
};
