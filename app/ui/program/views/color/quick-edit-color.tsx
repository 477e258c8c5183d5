import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { layerIn, updateLayerIn } from '../../operations/edited-layer.ts';
import { useLayerPlace } from '../layer-place.ts';
import { LayerColor } from './layer-color.tsx';

export default function QuickEditColor() {
  const shell = useShell();
  const place = useLayerPlace();
  const id = useSelected(({ queue: { quickEditTarget: target } }) =>
    target.type === 'composition-layer' ? target.layerId : '',
  );
  return (
    <LayerColor
      key={id}
      find={(state) => layerIn(state, place, id)}
      onChange={(patch) => shell.run(updateLayerIn, place, id, patch)}
    />
  );
}
