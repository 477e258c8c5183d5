/*
 * Moves one uploaded file from the service into the desktop's store part by part, then hands the
 * stored asset to the handler held by `uploads`. The order is `begin` in the store, the copy if
 * one is needed, `media-status`, the handler, `media-saved`. Two undo steps are nested: the inner
 * one reports a failed placing to the service, the outer one aborts in the store whatever fails
 * after `begin`.
 */
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { orUndo } from '../../../shared/endings.ts';
import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import type { RemoteCredentials, RemoteMediaAsset, RemoteMediaFile } from '../../../shared/remote-relay.ts';
import { sha256Hex } from '../../shell/engine/bytes.ts';
import type { Services } from '../../shell/services.ts';
import type { PhoneUploads } from './phone-uploads.ts';
import { base64ToBytes, remoteControlRequest } from './remote-control-request.ts';

const ENDED = 'Remote session ended';

type World = Pick<Services, 'bridge' | 'fetch'> & { readonly uploads: PhoneUploads };

/** Brings a phone's file from the service into the host's store, and from there into the production. */
export async function importPhoneUpload(
  { bridge, fetch, uploads }: World,
  file: RemoteMediaFile,
  credentials: RemoteCredentials,
  signal: AbortSignal,
): Promise<void> {
  if (!bridge || !uploads.phoneUploadHandler) throw new Refusal('Update Corvellan Desktop to save phone uploads');
  const { id } = file;
  const store = (op: string, fields = {}) => askStore(bridge, { op, id, ...fields });
  const tell = (action: 'media-status' | 'media-saved' | 'media-failed') =>
    remoteControlRequest(fetch, { action, ...credentials, id }, signal);

  async function copy(): Promise<RemoteMediaAsset | undefined> {
    for (let part = 0; part < file.parts; part += 1) {
      refuseUnless(!signal.aborted, ENDED);
      const { data, sha256 } = await remoteControlRequest(
        fetch,
        { action: 'media-read', ...credentials, id, part },
        signal,
      );
      const bytes = base64ToBytes(data);
      // Compared before the part is stored, so a damaged part is never written.
      refuseUnless((await sha256Hex(bytes)) === sha256, 'Upload checksum failed; try again');
      await store('part', { part, bytes });
    }
    return store('finish');
  }

  const stored = await store('begin', { file });
  async function bringIn(): Promise<void> {
    // When `begin` already yields an asset, no part is read and the file goes straight to its
    // placing.
    const asset = stored ?? (await copy());
    // Read again because the copy takes time: the handler checked at the top may have been removed
    // or replaced since.
    const place = uploads.phoneUploadHandler;
    if (signal.aborted || !place || !asset) throw new Refusal(ENDED);
    await tell('media-status');
    // Covers the handler alone, so `media-failed` is not sent when only the `media-saved` message
    // fails.
    await orUndo(
      () => place(file, asset),
      () => tell('media-failed').catch(() => {}),
    );
    await tell('media-saved');
  }
  await orUndo(bringIn, () => store('abort').catch(() => {}));
}

async function askStore(bridge: DesktopBridge, request: { readonly op: string; readonly id: string }) {
  return ((await bridge.remoteMedia(request)) as { readonly asset?: RemoteMediaAsset }).asset;
}
