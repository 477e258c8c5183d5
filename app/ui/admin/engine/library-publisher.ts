import { MIB } from '../../../shared/background-pack.ts';
import { messageOf, Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { withoutExtension } from '../../library/model/text.ts';
import { fieldsOf, type Question } from '../../shell/engine/ask-service.ts';
import type { EngineMaker } from '../../shell/engines.ts';
import { Signal } from '../../shell/signal.ts';
import { Status } from '../../shell/status.ts';
import { LUTS_UPDATED } from '../../video/engine/shared-luts.ts';
import { askAdministration } from './ask-administration.ts';
import { makeVideoPoster } from './video-poster.ts';

export type SharedLibraryItem = {
  readonly id: string;
  readonly name: string;
  readonly kind: 'lut' | 'background';
  readonly collection: string;
};

type Publishing = {
  readonly items: readonly SharedLibraryItem[];
  readonly summary: string;
  readonly kind: SharedLibraryItem['kind'];
  readonly name: string;
  readonly collection: string;
  readonly files: readonly File[];
};

const FAILED = 'Shared library request failed';

/** Publishes a batch of files, one after the other. It stops at the first failure, and the rest stay selected. */
export class LibraryPublisher {
  readonly state = new Signal<Publishing>({
    items: [],
    summary: '',
    kind: 'lut',
    name: '',
    collection: 'Shared library',
    files: [],
  });
  readonly status = new Status();
  readonly #fetch: typeof fetch;

  constructor(client: typeof fetch) {
    this.#fetch = client;
    void this.status.attempt(() => this.#load(), FAILED);
  }

  async publish(): Promise<void> {
    if (this.status.get().isBusy) return;
    await this.status.attempt((say) => this.#publish(say), 'Publication failed');
  }

  async remove(id: string): Promise<void> {
    await this.status.attempt(async () => {
      await this.#sharedLibraryRequest({ method: 'DELETE', body: { id } });
      await this.#load();
      return 'Removed from the shared listing.';
    }, FAILED);
  }

  close(): void {}

  async #publish(say: (sentence: string) => void): Promise<string> {
    const { kind, name, collection, files } = this.state.get();
    const uploads: unknown[] = [];
    const upload = async (sort: string, fileName: string, body: Blob) => {
      const { id } = await this.#sharedLibraryRequest(
        { body },
        `?action=upload&kind=${sort}&name=${encodeURIComponent(fileName)}`,
      );
      uploads.push(id);
      return id;
    };
    let count = 0;
    try {
      refuseUnless(files.length <= 128, 'Select up to 128 files at a time');
      for (const file of files) {
        refuseUnless(file.size <= 32 * MIB, 'Files must be 32 MB or smaller');
        say(`Publishing ${count + 1} of ${files.length}: ${file.name}`);
        const poster =
          kind === 'background' ? await upload('poster', 'poster.jpg', await makeVideoPoster(file)) : undefined;
        const id = await upload(kind === 'lut' ? 'lut' : 'video', file.name, file);
        const title = (files.length === 1 && name.trim()) || withoutExtension(file.name);
        await this.#sharedLibraryRequest({ body: { kind, name: title, collection, file: id, poster } });
        count += 1;
      }
      this.state.change({ files: [], name: '' });
      await this.#load();
      for (const news of [LUTS_UPDATED, 'corvellan-backgrounds-updated']) dispatchEvent(new Event(news));
      return `${count} published for everyone. Installed apps can download these assets without reinstalling.`;
    } catch (problem) {
      this.state.change({ files: files.slice(count) });
      await this.#load().catch(() => {});
      throw new Refusal(`${count} published. ${messageOf(problem, 'Publication failed')}`);
    } finally {
      // The service keeps those that a listing has taken.
      if (uploads.length > 0) await this.#sharedLibraryRequest({ method: 'DELETE', body: { uploads } }).catch(() => {});
    }
  }

  async #load(): Promise<void> {
    const { items, bundledLuts, bundledBackgrounds } = await this.#sharedLibraryRequest();
    refuseUnless(Array.isArray(items), FAILED);
    this.state.change({ items, summary: `${bundledLuts} bundled LUTs · ${bundledBackgrounds} bundled backgrounds` });
  }

  async #sharedLibraryRequest(asking?: Question, query = '') {
    return fieldsOf(await askAdministration(this.#fetch, `shared-library${query}`, FAILED, asking));
  }
}

export const libraryPublisher: EngineMaker<LibraryPublisher> = (_, { fetch }) => new LibraryPublisher(fetch);
