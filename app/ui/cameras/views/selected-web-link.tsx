import { editedLayer } from '../../program/operations/edited-layer.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { WebLinkUrlField } from './web-link-url-field.tsx';

export default function SelectedWebLink() {
  return <WebLinkUrlField layer={useSelected((state) => editedLayer(state, state.compositor.selectedLayerId))} />;
}
