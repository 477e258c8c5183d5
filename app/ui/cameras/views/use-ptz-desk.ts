import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { ptzDesk } from '../engine/ptz-desk.ts';
import { selectedCamera, shownList } from '../model/ptz-dialog.ts';

export function usePtzDesk() {
  const desk = useEngine(ptzDesk);
  const state = useSignal(desk.state);
  return { ...state, desk, list: shownList(state), camera: selectedCamera(state), busy: state.running.length > 0 };
}
