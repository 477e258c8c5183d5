import { randomBytes } from 'node:crypto';
import { rm, stat, statfs, writeFile } from 'node:fs/promises';

const ROOM_BYTES = 32 * 1024 * 1024;
/** Beside so little, it would be the one that fills the disk. */
const LEAST_FREE_BYTES = 20 * ROOM_BYTES;

/**
 * A file of nothing, on the disk that holds everybody's work. A browser opens no store on a full disk, not even to read
 * it: then this gives way. It comes back with a start that finds room.
 */
export class SpareRoom {
  readonly #file: string;

  constructor(file: string) {
    this.#file = file;
  }

  async keep(): Promise<void> {
    const isKept = await stat(this.#file).then(
      ({ size }) => size === ROOM_BYTES,
      () => false,
    );
    if (isKept) return;
    try {
      await writeFile(this.#file, '');
      const { bavail, bsize } = await statfs(this.#file);
      // Some file systems keep no room for zeros.
      if (bavail * bsize > LEAST_FREE_BYTES) return await writeFile(this.#file, randomBytes(ROOM_BYTES));
    } catch {
      // Filled up meanwhile.
    }
    await this.giveUp();
  }

  giveUp(): Promise<void> {
    return rm(this.#file, { force: true });
  }
}
