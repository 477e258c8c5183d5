import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import { inTurn } from '../../../../shared/in-turn.ts';

type Heading = {
  /** The account. */
  readonly owner: string;
  readonly fileName: string;
  readonly type: string;
};

interface Schema extends DBSchema {
  /** By file name. */
  recordings: { key: string; value: Heading };
  parts: { key: [fileName: string, position: number]; value: Blob };
}

/** A new connection each time: a full disk ends the one that met it. */
async function withDatabase<T>(work: (database: IDBPDatabase<Schema>) => Promise<T>): Promise<T> {
  const database = await openDB<Schema>('corvellan-local-recordings-v1', 1, {
    upgrade(fresh) {
      fresh.createObjectStore('recordings', { keyPath: 'fileName' });
      fresh.createObjectStore('parts');
    },
  });
  return work(database).finally(() => database.close());
}

const lockOf = (fileName: string): string => `corvellan-recording:${fileName}`;

/** A recording whose parts go to the disk as they come, so that a crash costs only its last seconds. */
export class StoredRecording {
  readonly #heading: Heading;
  /** By position: those that the disk refused. */
  readonly #unstored = new Map<number, Blob>();
  #count = 0;
  /** A part on its way from memory to the disk would be missing in a file that is put together meanwhile. */
  readonly #afterWrites = inTurn();

  constructor(heading: Heading) {
    this.#heading = heading;
  }

  /** The oldest first. Fails on a disk that is too full to open them. */
  static async allOf(owner: string): Promise<readonly StoredRecording[]> {
    const headings = await withDatabase((database) => database.getAll('recordings'));
    return headings.filter((heading) => heading.owner === owner).map((heading) => new StoredRecording(heading));
  }

  /** Those that no page holds. */
  static async leftBy(owner: string): Promise<readonly StoredRecording[]> {
    const all = await StoredRecording.allOf(owner);
    const { held = [] } = (await navigator.locks?.query()) ?? {};
    return all.filter(({ fileName }) => !held.some(({ name }) => name === lockOf(fileName)));
  }

  /**
   * Until the returned function is called or the page ends. Another window would save what is there of it, and delete it
   * under the recorder.
   */
  hold(): () => void {
    let release = () => {};
    const isOver = new Promise<void>((resolve) => {
      release = resolve;
    });
    navigator.locks?.request(lockOf(this.fileName), () => isOver).catch(console.error);
    return release;
  }

  get fileName(): string {
    return this.#heading.fileName;
  }

  /** Whether the disk took it. If not, it waits in memory. */
  add(part: Blob): Promise<boolean> {
    this.#unstored.set(this.#count++, part);
    return this.store();
  }

  /** Gives the disk what waits in memory, and tells whether it took all of it. */
  async store(): Promise<boolean> {
    const write = async (database: IDBPDatabase<Schema>) => {
      await database.put('recordings', this.#heading);
      for (const [position, part] of this.#unstored) {
        await database.put('parts', part, [this.fileName, position]);
        this.#unstored.delete(position);
      }
    };
    await this.#afterWrites(async () => {
      if (this.#unstored.size > 0) await withDatabase(write);
    }).catch(() => {});
    return this.#unstored.size === 0;
  }

  /** The parts stay on the disk: hours of it fit into no memory. Fails while the disk is too full to open them. */
  file(): Promise<Blob> {
    return this.#afterWrites(async () => {
      const isAllInMemory = this.#count > 0 && this.#unstored.size === this.#count;
      const parts = isAllInMemory ? [] : await withDatabase((database) => database.getAll('parts', this.#range));
      for (const [position, part] of this.#unstored) parts.splice(position, 0, part);
      return new Blob(parts, { type: this.#heading.type });
    });
  }

  /** A file that was made of it stays readable while somebody holds it. */
  async forget(): Promise<void> {
    this.#unstored.clear();
    const remove = async (database: IDBPDatabase<Schema>) => {
      await database.delete('parts', this.#range);
      await database.delete('recordings', this.fileName);
    };
    await this.#afterWrites(() => withDatabase(remove)).catch(console.error);
  }

  get #range(): IDBKeyRange {
    return IDBKeyRange.bound([this.fileName, 0], [this.fileName, Number.POSITIVE_INFINITY]);
  }
}
