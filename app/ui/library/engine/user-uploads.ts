import { asRecord } from '../../../shared/record.ts';
import type { UserAsset } from '../../program/model/live-background.ts';
import { askService, fieldsOf, type Question, requestService } from '../../shell/engine/ask-service.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { Signal } from '../../shell/signal.ts';
import { isImageFile, isUserAsset, isVideoFile, phoneMediaId } from '../model/user-asset.ts';
import { changeLibrary } from '../operations/change-library.ts';
import { forgetUserAsset, listPhoneMedia, listUserAsset } from '../operations/user-assets.ts';

const PATH = '/api/user-assets';

export type UploadStatus = { readonly text: string; readonly hasFailed?: boolean };

/** The account's pictures and films: those in the service's store, and those that phones sent to this computer. */
export class UserUploads {
  readonly uploadStatus = new Signal<UploadStatus>({ text: 'Uploads ready' });
  readonly #shell: Shell;
  readonly #services: Services;
  readonly #life = new AbortController();
  readonly #stopWatching: () => void;
  #loads = 0;
  #underWay = 0;

  constructor(shell: Shell, services: Services) {
    this.#shell = shell;
    this.#services = services;
    this.#stopWatching = shell.watch(
      ({ workspace }) => workspace.active,
      (active) => (active === 'live' || active === 'compositor') && void this.loadUserAssets(),
    );
    void this.loadUserAssets();
  }

  async loadUserAssets(): Promise<void> {
    this.#loads += 1;
    const turn = this.#loads;
    const isOver = () => turn !== this.#loads || this.#life.signal.aborted;
    const local = await this.#phoneMedia();
    if (isOver()) return;
    if (local.length > 0) this.#shell.run(listPhoneMedia, local);

    const before = this.#shell.state.library.userAssets;
    const { ok, body } = await askService(this.#services.fetch, PATH);
    if (isOver()) return;
    if (!ok || !Array.isArray(body?.assets)) {
      const onlyLocal = `${local.length} local uploads / account uploads unavailable`;
      return this.#tellOfList(local.length > 0 ? onlyLocal : 'Saved uploads are unavailable right now', true);
    }
    // The answer may be older than what was added or deleted meanwhile.
    if (this.#shell.state.library.userAssets !== before) return this.loadUserAssets();
    const userAssets = [...local, ...body.assets.filter(isUserAsset)];
    this.#shell.run(changeLibrary, { userAssets });
    this.#tellOfList(`${userAssets.length} saved uploads`, false);
  }

  /** Gives nothing when it fails, and has said why. The browser sends the file from the disk, however long it is. */
  async uploadUserAsset(file: File): Promise<UserAsset | undefined> {
    if (!isImageFile(file) && !isVideoFile(file)) return void this.#shell.say('Choose an image or video file');
    if (file.size === 0) return void this.#shell.say(`${file.name} is empty`);
    this.uploadStatus.set({ text: `Uploading ${file.name}` });
    const body = new FormData();
    body.set('file', file);
    this.#underWay += 1;
    const response = await this.#send(PATH, { body });
    const { asset } = await fieldsOf(response);
    this.#underWay -= 1;
    if (!response?.ok || !isUserAsset(asset)) {
      this.uploadStatus.set({ text: 'Upload failed', hasFailed: true });
      return void this.#shell.say('Upload could not be saved');
    }
    this.#shell.run(listUserAsset, asset);
    this.uploadStatus.set({ text: `${asset.name} saved` });
    this.#shell.say(`${asset.name} saved to User uploads`);
    return asset;
  }

  async deleteUserAsset(asset: UserAsset): Promise<void> {
    if (!(await this.#remove(asset))) {
      return this.uploadStatus.set({ text: 'Upload could not be removed', hasFailed: true });
    }
    this.#shell.run(forgetUserAsset, asset);
    this.uploadStatus.set({ text: `${asset.name} removed` });
  }

  close(): void {
    this.#stopWatching();
    this.#life.abort();
  }

  /** A change of workspace must not hide that a film is still on its way. */
  #tellOfList(text: string, hasFailed: boolean): void {
    if (this.#underWay === 0) this.uploadStatus.set({ text, hasFailed });
  }

  async #phoneMedia(): Promise<readonly UserAsset[]> {
    const { assets } = await this.#askHost({ op: 'list' });
    return Array.isArray(assets) ? assets.filter(isUserAsset) : [];
  }

  async #remove(asset: UserAsset): Promise<boolean> {
    const id = phoneMediaId(asset);
    const answer = id
      ? await this.#askHost({ op: 'remove', id })
      : await this.#send(`${PATH}?key=${encodeURIComponent(asset.key)}`, { method: 'DELETE' });
    return answer?.ok === true;
  }

  async #askHost(request: { readonly op: string; readonly id?: string }) {
    try {
      return asRecord(await this.#services.bridge?.remoteMedia(request));
    } catch {
      return {};
    }
  }

  #send(path: string, question: Question): Promise<Response | undefined> {
    return requestService(this.#services.fetch, path, { ...question, signal: this.#life.signal });
  }
}

export const userUploads = (shell: Shell, services: Services) => new UserUploads(shell, services);
