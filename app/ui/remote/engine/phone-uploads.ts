import type { UserAsset } from '../../program/model/live-background.ts';
import type { PhoneUpload } from '../operations/accept-media.ts';

/** Places a file that the host has saved. May take its time, and may fail. */
type PhoneUploadHandler = (upload: PhoneUpload, asset: UserAsset) => unknown;

/** Who takes the files that phones send: one at a time. */
export class PhoneUploads {
  #handler: PhoneUploadHandler | undefined;

  get phoneUploadHandler(): PhoneUploadHandler | undefined {
    return this.#handler;
  }

  /** Takes the place of any other. The returned function removes this handler only. */
  setPhoneUploadHandler(handler: PhoneUploadHandler): () => void {
    this.#handler = handler;
    return () => {
      if (this.#handler === handler) this.close();
    };
  }

  close(): void {
    this.#handler = undefined;
  }
}

export const phoneUploads = () => new PhoneUploads();
