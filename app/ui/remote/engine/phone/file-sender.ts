/*
 * Uploads files in base64 parts over a `PhoneLink` and publishes their progress in `sendings`.
 * `send` loops: it looks for the computer's result under the file's id, otherwise sends the parts
 * still missing, rests and looks again. Sending the last byte therefore does not finish a file;
 * its result does, or a thrown error, or the closing of the link. Updates find their entry by id,
 * so several files can be under way at once.
 */
import { Refusal, refuseUnless } from '../../../../shared/refusal.ts';
import {
  isRemoteMediaSize,
  isRemoteMediaType,
  MEDIA_PART_BYTES,
  type RemoteMediaFile,
} from '../../../../shared/remote-relay.ts';
import { wait } from '../../../../shared/waiting.ts';
import { RelayRefusal } from '../../../shell/engine/ask-relay.ts';
import { randomUuid } from '../../../shell/engine/moment.ts';
import { Signal } from '../../../shell/signal.ts';
import type { PhoneLink } from './phone-link.ts';

const REST_MS = 700;
/** For half a megabyte at the far end of the hall. */
const PART_PATIENCE_MS = 30_000;

export type Destination = Pick<RemoteMediaFile, 'target' | 'layerId'>;

export type Sending = {
  readonly id: string;
  readonly name: string;
  /** From 0 to 1. */
  readonly progress: number;
  readonly stage: 'sending' | 'interrupted' | 'saved' | 'failed';
  /** How it ended. */
  readonly message?: string;
};

const base64Of = (part: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader();
    // A data URL reads like `data:image/png;base64,AAAA`; everything through the comma goes, and
    // `AAAA` is left.
    reader.onload = () => resolve(String(reader.result).replace(/^.*,/, ''));
    reader.onerror = () => reject(new Refusal('The phone could not read this file.'));
    reader.readAsDataURL(part);
  });

/** Sends pictures and films to the computer, whichever tab is in front. */
export class FileSender {
  /** Newest first. */
  readonly sendings = new Signal<readonly Sending[]>([]);
  readonly #link: PhoneLink;

  constructor(link: PhoneLink) {
    this.#link = link;
  }

  async send(file: File, destination: Destination): Promise<void> {
    const id = randomUuid();
    this.sendings.set([{ id, name: file.name, progress: 0, stage: 'sending' }, ...this.sendings.get()]);
    try {
      // Checked after the entry is listed and inside the `try`, so an unsuitable file shows up as
      // failed with its reason.
      refuseUnless(isRemoteMediaType(file.type), 'Choose a JPEG, PNG, GIF, WebP, AVIF, MP4, MOV or WebM file.');
      refuseUnless(isRemoteMediaSize(file.size), 'Choose a file of at most 100 MB that is not empty.');
      for (; !this.#link.isClosed; await wait(REST_MS)) {
        const result = this.#link.resultOf(id);
        if (result) return this.#change(id, { stage: result.ok ? 'saved' : 'failed', message: result.message });
        await this.#sendRest(id, file, destination);
      }
    } catch (problem) {
      this.#change(id, { stage: 'failed', message: problem instanceof Refusal ? problem.message : 'Upload failed' });
    }
  }

  /** The service says where to go on: after a dropout at the part that is missing, after its restart at the first. */
  async #sendRest(id: string, blob: File, destination: Destination): Promise<void> {
    const link = this.#link;
    if (link.sight.get().standing !== 'connected') return this.#change(id, { stage: 'interrupted' });
    // Keeps the end of a long name, and with it the extension: of 250 characters the first 50 go.
    const file = { id, name: blob.name.slice(-200), contentType: blob.type, size: blob.size, ...destination };
    let hasBegun = false;
    try {
      let { part } = await link.ask<{ part: number }>('media-begin', { file });
      hasBegun = true;
      // `start` and `part` advance together from where the service wants to go on. If a part were
      // 500 bytes, a file of 1200 resumed at part 1 would send 500 to 1000, then the last 200.
      // With `part` at 3, `start` is past the end and nothing is sent.
      for (let start = part * MEDIA_PART_BYTES; start < blob.size; start += MEDIA_PART_BYTES, part += 1) {
        this.#change(id, { stage: 'sending', progress: start / blob.size });
        const data = await base64Of(blob.slice(start, start + MEDIA_PART_BYTES));
        await link.ask('media-part', { id, part, data }, PART_PATIENCE_MS);
      }
      // All bytes are out, but the stage stays `sending` until a poll brings the result.
      this.#change(id, { stage: 'sending', progress: 1 });
    } catch (problem) {
      if (problem instanceof RelayRefusal) {
        // It may only mean that the computer has just gone: the next polls tell.
        await wait(REST_MS);
        // The rest gives the link time to notice a lost computer. A refused `media-begin` is final
        // only if the link is still connected afterwards; a refused part merely interrupts, and
        // the next pass asks where to go on.
        if (!hasBegun && link.sight.get().standing === 'connected') throw problem;
      } else if (problem instanceof Refusal) throw problem;
      // Reached by timeouts and lost connections too, which the loop in `send` tries again. A file
      // that cannot be read throws a `Refusal` above and ends the sending.
      this.#change(id, { stage: 'interrupted' });
    }
  }

  #change(id: string, part: Partial<Sending>): void {
    this.sendings.set(this.sendings.get().map((one) => (one.id === id ? { ...one, ...part } : one)));
  }
}
