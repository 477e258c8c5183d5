import { type FileHandle, open } from 'node:fs/promises';
import { refuseUnless } from '../shared/refusal.ts';
import { HEADER_BYTES, SAMPLE_BYTES, wavHeader } from './wav-header.ts';

export async function writeAt(file: FileHandle, bytes: Uint8Array, position: number): Promise<void> {
  for (let done = 0; done < bytes.length; ) {
    const { bytesWritten } = await file.write(bytes, done, bytes.length - done, position + done);
    refuseUnless(bytesWritten > 0, 'Recording disk write failed');
    done += bytesWritten;
  }
}

/** One track of a take, while it is written. */
export class TakeWavFile {
  readonly #file: FileHandle;
  readonly #sampleRate: number;
  readonly #channels: number;
  #flushed = Promise.resolve();

  private constructor(file: FileHandle, sampleRate: number, channels: number) {
    this.#file = file;
    this.#sampleRate = sampleRate;
    this.#channels = channels;
  }

  /** Still without a header. Fails where a file is already. */
  static async create(path: string, sampleRate: number, channels: number): Promise<TakeWavFile> {
    return new TakeWavFile(await open(path, 'wx'), sampleRate, channels);
  }

  write({ buffer, byteOffset, byteLength }: Float32Array, frame: number): Promise<void> {
    return writeAt(this.#file, new Uint8Array(buffer, byteOffset, byteLength), this.#placeOf(frame));
  }

  writeHeader(frames: number): Promise<void> {
    return writeAt(this.#file, wavHeader(this.#sampleRate, this.#channels, frames, true), 0);
  }

  /** Has the disk keep what was written until now. */
  flush(): Promise<void> {
    this.#flushed = this.#flushed.then(() => this.#file.datasync());
    return this.#flushed;
  }

  /** Cuts off what a failed block has left behind. The file is closed afterwards, whatever happens. */
  async complete(frames: number): Promise<void> {
    try {
      await this.#file.truncate(this.#placeOf(frames));
      await this.writeHeader(frames);
      await this.#file.sync();
      // What it couldn't keep, the system tells only once.
      await this.#flushed;
    } finally {
      await this.close();
    }
  }

  close(): Promise<void> {
    return this.#file.close().catch(() => {});
  }

  #placeOf(frame: number): number {
    return HEADER_BYTES + frame * this.#channels * SAMPLE_BYTES;
  }
}
