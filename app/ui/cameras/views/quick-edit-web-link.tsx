import { layerIn } from '../../program/operations/edited-layer.ts';
import { useLayerPlace } from '../../program/views/layer-place.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { WebLinkUrlField } from './web-link-url-field.tsx';

export default function QuickEditWebLink() {
  const place = useLayerPlace();
  const layer = useSelected((state) => {
    const target = state.queue.quickEditTarget;
    return target.type === 'composition-layer' ? layerIn(state, place, target.layerId) : undefined;
  });
  return <WebLinkUrlField layer={layer} />;
}
