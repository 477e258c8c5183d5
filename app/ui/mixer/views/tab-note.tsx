import { isTabShown } from '../../shell/model/tabs.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { audioServiceNeeded } from '../engine/auto-reconnect.ts';

export function TabNote() {
  const servesUnseen = useSelected((state) => !isTabShown(state.workspace, 'audio') && audioServiceNeeded(state));
  return servesUnseen && <p>Audio: shared mixer/input service remains available.</p>;
}
