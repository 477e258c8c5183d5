import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { editedLayer, updateEditedLayer } from '../../operations/edited-layer.ts';
import { LayerColor } from './layer-color.tsx';

export default function QuickEditColor() {
  const shell = useShell();
  const id = useSelected(({ queue: { quickEditTarget: target } }) =>
    target.type === 'composition-layer' ? target.layerId : '',
  );
  return (
    <LayerColor
      key={id}
      find={(state) => editedLayer(state, id)}
      onChange={(patch) => shell.run(updateEditedLayer, id, patch)}
    />
  );
}
