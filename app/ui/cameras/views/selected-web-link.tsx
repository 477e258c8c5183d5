import { useSelectedLayer } from '../../program/views/selected-layer.ts';
import { WebLinkUrlField } from './web-link-url-field.tsx';

export default function SelectedWebLink() {
  return <WebLinkUrlField layer={useSelectedLayer()} />;
}
