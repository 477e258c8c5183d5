import { editedLayer } from '../../program/operations/edited-layer.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { WebLinkUrlField } from './web-link-url-field.tsx';

export default function QuickEditWebLink() {
  const layer = useSelected((state) => {
    const target = state.queue.quickEditTarget;
    return target.type === 'composition-layer' ? editedLayer(state, target.layerId) : undefined;
  });
  return <WebLinkUrlField layer={layer} />;
}
