import { layerOf, selectedLayer } from '../../compositor/model/timeline.ts';
import { useWhileWriting } from '../../shell/views/use-keyboard.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import type { State } from '../../state.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { starterCompositeLayers } from '../model/starter.ts';

/** The layer that the Compositor's panel edits. Who writes there keeps theirs, though a phone selects or adds another. */
export const useSelectedLayerId = (): string =>
  useWhileWriting(
    'compositor-selected',
    useSelected(({ compositor }) => selectedLayer(compositor).id),
  );

/** One that is gone is drawn as any other. Editing it changes nothing: its id is in no list. */
export const layerToEdit = ({ compositor }: State, id: string): CompositeLayer =>
  layerOf(compositor, id) ?? starterCompositeLayers[0];

export function useSelectedLayer(): CompositeLayer {
  const id = useSelectedLayerId();
  return useSelected((state) => layerToEdit(state, id));
}
