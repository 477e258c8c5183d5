import { asRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { UserAsset } from '../../program/model/live-background.ts';
import { askService, fieldsOf, type Question, requestService } from '../../shell/engine/ask-service.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { Status } from '../../shell/status.ts';
import { isImageFile, isKeptKind, isUserAsset, isVideoFile, phoneMediaId } from '../model/user-asset.ts';
import { changeLibrary } from '../operations/change-library.ts';
import { forgetUserAsset, listPhoneMedia, listUserAsset } from '../operations/user-assets.ts';

const PATH = '/api/user-assets';
const UPLOAD_FAILED = 'Upload failed';

/** The account's pictures and films: those in the service's store, and those that phones sent to this computer. */
export class UserUploads {
  readonly uploadStatus = new Status('Uploads ready');
  readonly #shell: Shell;
  readonly #services: Services;
  readonly #life = new AbortController();
  readonly #stopWatching: () => void;
  #loads = 0;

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
      if (this.#mayTellOfList()) {
        this.uploadStatus.fail(local.length > 0 ? onlyLocal : 'Saved uploads are unavailable right now');
      }
      return;
    }
    // The answer may be older than what was added or deleted meanwhile.
    if (this.#shell.state.library.userAssets !== before) return this.loadUserAssets();
    const userAssets = [...local, ...body.assets.filter(isUserAsset)];
    this.#shell.run(changeLibrary, { userAssets });
    if (this.#mayTellOfList()) this.uploadStatus.say(`${userAssets.length} saved uploads`);
  }

  /** Gives nothing when it fails, and has said why. The browser sends the file from the disk, however long it is. */
  async uploadUserAsset(chosen: File): Promise<UserAsset | undefined> {
    if (!isImageFile(chosen) && !isVideoFile(chosen)) return void this.#shell.say('Choose an image or video file');
    if (chosen.size === 0) return void this.#shell.say(`${chosen.name} is empty`);
    const file = isKeptKind(chosen) ? chosen : await asJpeg(chosen);
    if (!file)
      return void this.#shell.say(`${kindOf(chosen)} files can't be shown here. Save ${chosen.name} as JPEG or MP4`);
    const sending = this.#upload(file);
    void this.uploadStatus.attempt(async (say) => {
      say(`Uploading ${file.name}`);
      return `${(await sending).name} saved`;
    }, UPLOAD_FAILED);
    const asset = await sending.catch(() => undefined);
    if (!asset) return void this.#shell.say('Upload could not be saved');
    this.#shell.run(listUserAsset, asset);
    this.#shell.say(`${asset.name} saved to User uploads`);
    return asset;
  }

  async deleteUserAsset(asset: UserAsset): Promise<void> {
    if (!(await this.#remove(asset))) return this.uploadStatus.fail('Upload could not be removed');
    this.#shell.run(forgetUserAsset, asset);
    this.uploadStatus.say(`${asset.name} removed`);
  }

  close(): void {
    this.#stopWatching();
    this.#life.abort();
  }

  /** A change of workspace must not hide that a film is still on its way. */
  #mayTellOfList(): boolean {
    return !this.uploadStatus.get().isBusy;
  }

  async #upload(file: File): Promise<UserAsset> {
    const body = new FormData();
    body.set('file', file);
    const response = await this.#send(PATH, { body });
    const { asset } = await fieldsOf(response);
    if (!response?.ok || !isUserAsset(asset)) throw new Refusal(UPLOAD_FAILED);
    return asset;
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

const kindOf = ({ name, type }: File): string => (/\.(\w+)$/.exec(name)?.[1] ?? type).toUpperCase();

/** Nothing for what the browser can't read as a picture. */
async function asJpeg(file: File): Promise<File | undefined> {
  const picture = await createImageBitmap(file).catch(() => undefined);
  if (!picture) return undefined;
  const canvas = new OffscreenCanvas(picture.width, picture.height);
  canvas.getContext('2d')?.drawImage(picture, 0, 0);
  picture.close();
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: 0.92 });
  return new File([jpeg], `${file.name.replace(/\.\w+$/, '')}.jpg`, { type: jpeg.type });
}

export const userUploads = (shell: Shell, services: Services) => new UserUploads(shell, services);
