import { replaceLayerMedia } from '../../../compositor/engine/layer-uploads.ts';
import { sourceFields } from '../../../compositor/model/asset-layers.ts';
import type { LayerFieldsProps } from '../../../compositor/views/layer-fields.tsx';
import { Choice } from '../../../kit/index.ts';
import { userUploads } from '../../../library/engine/user-uploads.ts';
import { UploadButton } from '../../../library/views/upload-controls.tsx';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { isVideoAsset } from '../../../program/model/live-background.ts';
import { useLayerPlace } from '../../../program/views/layer-place.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';

export function LayerUpload({ layer, children }: { readonly layer: CompositeLayer; readonly children: string }) {
  const shell = useShell();
  const uploads = useEngine(userUploads);
  const place = useLayerPlace();
  return (
    <UploadButton
      accept={layer.kind === 'background' ? undefined : `${layer.kind}/*`}
      upload={(file) => replaceLayerMedia(shell, uploads, place, layer, file)}
    >
      {children}
    </UploadButton>
  );
}

/** The uploads of the layer's own sort. */
export function SavedMedia({ layer, onChange }: LayerFieldsProps<CompositeLayer>) {
  const all = useSelected(({ library }) => library.userAssets);
  const assets = all.filter((asset) => isVideoAsset(asset) === (layer.kind === 'video'));
  const at = (address: string | undefined) => assets.find(({ url }) => url === address);
  return (
    <Choice
      label="Saved account media"
      of={[['', 'Choose saved media'], ...assets.map(({ name, url }) => [url, name] as const)]}
      value={at(layer.importedSource)?.url ?? ''}
      onValue={(address) => {
        const asset = at(address);
        if (asset) onChange(sourceFields(asset));
      }}
    />
  );
}
