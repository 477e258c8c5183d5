import { selectedLayer } from '../../compositor/model/timeline.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { WebLinkUrlField } from './web-link-url-field.tsx';

export default function SelectedWebLink() {
  return <WebLinkUrlField layer={useSelected(({ compositor }) => selectedLayer(compositor))} />;
}
