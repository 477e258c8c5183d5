import { userUploads } from '../../../library/engine/user-uploads.ts';
import { UploadButton } from '../../../library/views/upload-controls.tsx';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useShell } from '../../../shell/views/use-shell.ts';
import { importIntoLayer } from '../../engine/layer-uploads.ts';

export function ImportFile({ layerId }: { readonly layerId: string }) {
  const shell = useShell();
  const uploads = useEngine(userUploads);
  return (
    <UploadButton upload={(file) => importIntoLayer(shell, uploads, layerId, file)}>
      Import image or video file
    </UploadButton>
  );
}
