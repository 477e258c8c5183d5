import { useShell } from '../../../shell/views/use-shell.ts';
import { updateCompositeLayer } from '../../operations/composition.ts';
import { useSelectedLayerId } from '../selected-layer.ts';
import { LayerColor } from './layer-color.tsx';

export default function SelectedLayerColor() {
  const shell = useShell();
  const id = useSelectedLayerId();
  return (
    <LayerColor
      key={id}
      find={({ compositor }) => compositor.layers.find((layer) => layer.id === id)}
      onChange={(patch) => shell.run(updateCompositeLayer, id, patch)}
    />
  );
}
