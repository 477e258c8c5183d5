import { createHash } from 'node:crypto';
import {
  MEDIA_PART_BYTES,
  type PhoneResult,
  type RemoteControlReply,
  type RemoteMediaFile,
} from '../../../app/shared/remote-relay.ts';
import { HttpRefusal } from '../requests.ts';

const MOST_BYTES = 200 * 2 ** 20;
const MOST_FILES = 20;
const FORGOTTEN_AFTER_MS = 10 * 60_000;
/** The computer takes the first file of the list. One that it can't save must not stand before the others for ever. */
const MOST_OFFERS = 3;

type Upload = {
  readonly file: RemoteMediaFile;
  readonly device: string;
  parts: Buffer[];
  offers: number;
  touchedAt: number;
  /** Absent until the computer is done with it. */
  isSaved?: boolean;
};

/** The files of one session on their way from a phone to the computer. They pass through memory, and stay nowhere. */
export class Uploads {
  readonly #now: () => number;
  #uploads: Upload[] = [];

  constructor(now: () => number) {
    this.#now = now;
  }

  /** The number of the part that comes next: a phone that begins again goes on where it was cut off. */
  begin(device: string, { id, name, contentType, size, target, layerId }: Omit<RemoteMediaFile, 'parts'>): number {
    const file = { id, name, contentType, size, target, layerId, parts: Math.ceil(size / MEDIA_PART_BYTES) };
    const known = this.#all().find((upload) => upload.file.id === id);
    if (known) {
      const isSame = known.device === device && JSON.stringify(known.file) === JSON.stringify(file);
      if (!isSame) throw new HttpRefusal(409, 'Invalid upload ID');
      return known.isSaved === undefined ? known.parts.length : file.parts;
    }
    const open = this.#open();
    if (open.length >= MOST_FILES || open.reduce((sum, upload) => sum + upload.file.size, size) > MOST_BYTES) {
      throw new HttpRefusal(429, 'Wait for another upload to finish');
    }
    this.#uploads.push({ file, device, parts: [], offers: 0, touchedAt: this.#now() });
    return 0;
  }

  /** Parts come in order, each full but the last. One that comes twice counts once. */
  receive(device: string, id: string, part: unknown, bytes: Buffer): void {
    const { file, parts } = this.#find(id, (upload) => upload.device === device);
    if (typeof part === 'number' && parts[part]?.equals(bytes)) return;
    const due = Math.min(MEDIA_PART_BYTES, file.size - parts.length * MEDIA_PART_BYTES);
    if (part !== parts.length || due <= 0 || bytes.length !== due) throw new HttpRefusal(400, 'Invalid upload part');
    parts.push(bytes);
  }

  /** Those that have arrived whole, oldest first. */
  offer(): readonly RemoteMediaFile[] {
    for (const { file, offers } of this.#open()) if (offers >= MOST_OFFERS) this.finish(file.id, false);
    const whole = this.#open().filter(isWhole);
    if (whole[0]) whole[0].offers += 1;
    return whole.map(({ file }) => file);
  }

  read(id: string, part: unknown): RemoteControlReply<'media-read'> {
    const { parts } = this.#find(id, isWhole);
    const bytes = typeof part === 'number' ? parts[part] : undefined;
    if (!bytes) throw new HttpRefusal(400, 'Invalid upload part');
    return { data: bytes.toString('base64'), sha256: createHash('sha256').update(bytes).digest('hex') };
  }

  /** Fails when its phone has lost the right to it meanwhile: the computer asks before it shows the file. */
  confirm(id: string): void {
    this.#find(id, isWhole);
  }

  finish(id: string, isSaved: boolean): void {
    const upload = this.#open().find(({ file }) => file.id === id);
    if (upload) Object.assign(upload, { isSaved, parts: [], touchedAt: this.#now() });
  }

  results(device: string): readonly PhoneResult[] {
    return this.#all().flatMap(({ file: { id }, device: sender, isSaved: ok }) =>
      sender === device && ok !== undefined
        ? { id, ok, message: ok ? 'Saved on computer' : 'The computer could not use this file' }
        : [],
    );
  }

  forget(device: string): void {
    this.#uploads = this.#uploads.filter((upload) => upload.device !== device);
  }

  #find(id: string, fits: (upload: Upload) => boolean): Upload {
    const upload = this.#open().find(({ file }) => file.id === id);
    if (!upload || !fits(upload)) throw new HttpRefusal(404, 'Upload not found');
    upload.touchedAt = this.#now();
    return upload;
  }

  #open(): readonly Upload[] {
    return this.#all().filter(({ isSaved }) => isSaved === undefined);
  }

  #all(): readonly Upload[] {
    this.#uploads = this.#uploads.filter(({ touchedAt }) => this.#now() < touchedAt + FORGOTTEN_AFTER_MS);
    return this.#uploads;
  }
}

const isWhole = ({ parts, file }: Upload): boolean => parts.length === file.parts;
