import { expect, test } from 'vitest';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { chooseCameraBackground, setLiveVideoBackground } from '../../program/operations/background.ts';
import { openWorkspace } from '../../shell/operations/workspace.ts';
import { openTestProduction } from '../../testing/production.ts';
import { assetNamed, heldService } from '../testing/assets.ts';
import { userUploads } from './user-uploads.ts';

const [logo, film, fromPhone] = [assetNamed('Logo.png'), assetNamed('Film.mp4'), assetNamed('Choir.mp4', 'remote:7')];

async function open() {
  const service = heldService();
  const host: Pick<DesktopBridge, 'remoteMedia'> = {
    remoteMedia: async ({ op, id }) => (op === 'list' ? { assets: [fromPhone] } : { ok: id === '7' }),
  };
  const { shell, engines } = openTestProduction([], { fetch: service.fetch, bridge: host as DesktopBridge });
  const uploads = engines.get(userUploads);
  await service.answer('GET', { assets: [film] });
  const shown = () => [shell.state.library.userAssets, uploads.uploadStatus.get().text];
  return { shell, service, uploads, shown, background: () => shell.state.program.liveBackgroundSelection };
}

test('entering the Compositor loads the list, and a service that fails takes nothing from it', async () => {
  const { shell, service, shown } = await open();
  expect(shown()).toEqual([[fromPhone, film], '2 saved uploads']);
  shell.run(openWorkspace, 'compositor', 'Compositor');
  await service.answer('GET', { error: 'Down' }, 500);
  expect(shown()).toEqual([[fromPhone, film], '1 local uploads / account uploads unavailable']);
});

test('a list that is older than an upload doesn’t take it away', async () => {
  const { service, uploads, shown } = await open();
  void uploads.loadUserAssets();
  void uploads.uploadUserAsset(new File(['picture'], logo.name));
  await service.answer('POST', { asset: logo });
  await service.answer('GET', { assets: [film] });
  expect(shown()[0]).toContainEqual(logo);
});

test('a document and an empty file aren’t sent, and a refused film isn’t listed', async () => {
  const { service, uploads, shown } = await open();
  await uploads.uploadUserAsset(new File([], 'Sermon.pdf', { type: 'application/pdf' }));
  await uploads.uploadUserAsset(new File([], logo.name));
  expect(service.asked()).toEqual([]);
  void uploads.uploadUserAsset(new File(['film'], 'Long.mkv'));
  await service.answer('POST', { error: 'Full' }, 507);
  expect(shown()).toEqual([[fromPhone, film], 'Upload failed']);
});

test('the background returns to its pattern once its film is really gone', async () => {
  const { shell, service, uploads, shown, background } = await open();
  const pattern = background();
  shell.run(setLiveVideoBackground, film);
  void uploads.deleteUserAsset(film);
  await service.answer('DELETE /api/user-assets?key=Film.mp4', {}, 500);
  expect([background().mode, shown()[1]]).toEqual(['user-video', 'Upload could not be removed']);
  void uploads.deleteUserAsset(film);
  await service.answer('DELETE', {});
  expect([background(), shown()]).toEqual([pattern, [[fromPhone], 'Film.mp4 removed']]);
});

test('deleting a phone’s film leaves the camera that has followed it on air', async () => {
  const { shell, uploads, shown, background } = await open();
  shell.run(setLiveVideoBackground, fromPhone);
  shell.run(chooseCameraBackground, { deviceId: 'camera', label: 'Stage' });
  await uploads.deleteUserAsset(fromPhone);
  expect([background().mode, background().asset, shown()[0]]).toEqual(['camera', undefined, [film]]);
});
