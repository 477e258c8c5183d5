import { type DBSchema, type IDBPDatabase, openDB } from 'idb';

type Heading = {
  /** The account. */
  readonly owner: string;
  readonly fileName: string;
  readonly type: string;
  /** A copy has left the browser. */
  readonly isTakenOut?: boolean;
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

/** A recording whose parts go to the disk as they come, so that a crash costs only its last seconds. */
export class StoredRecording {
  #heading: Heading;
  /** By position: those that the disk refused. */
  readonly #unstored = new Map<number, Blob>();
  #count = 0;
  #writes = Promise.resolve();

  constructor(heading: Heading) {
    this.#heading = heading;
  }

  /** Oldest first. */
  static async allOf(owner: string): Promise<readonly StoredRecording[]> {
    const headings = await withDatabase((database) => database.getAll('recordings')).catch(() => []);
    return headings.filter((heading) => heading.owner === owner).map((heading) => new StoredRecording(heading));
  }

  get fileName(): string {
    return this.#heading.fileName;
  }

  get isTakenOut(): boolean {
    return this.#heading.isTakenOut === true;
  }

  async markTakenOut(): Promise<void> {
    this.#heading = { ...this.#heading, isTakenOut: true };
    await withDatabase((database) => database.put('recordings', this.#heading)).catch(console.error);
  }

  /** Whether the disk took it. If not, it waits in memory. */
  async add(part: Blob): Promise<boolean> {
    const position = this.#count++;
    const write = async (database: IDBPDatabase<Schema>) => {
      await database.put('recordings', this.#heading);
      // Once there is room again.
      for (const [earlier, kept] of this.#unstored) {
        await database.put('parts', kept, [this.fileName, earlier]);
        this.#unstored.delete(earlier);
      }
      await database.put('parts', part, [this.fileName, position]);
    };
    this.#writes = this.#writes.then(() => withDatabase(write)).catch(() => void this.#unstored.set(position, part));
    await this.#writes;
    return !this.#unstored.has(position);
  }

  /** The parts stay on the disk: hours of it fit into no memory. */
  async file(): Promise<Blob> {
    await this.#writes;
    const isAllInMemory = this.#count > 0 && this.#unstored.size === this.#count;
    const parts = isAllInMemory ? [] : await withDatabase((database) => database.getAll('parts', this.#range));
    for (const [position, part] of this.#unstored) parts.splice(position, 0, part);
    return new Blob(parts, { type: this.#heading.type });
  }

  /** A file that was made of it stays readable while somebody holds it. */
  async forget(): Promise<void> {
    this.#heading = { ...this.#heading, isTakenOut: true };
    await withDatabase(async (database) => {
      await database.delete('parts', this.#range);
      await database.delete('recordings', this.fileName);
    }).catch(console.error);
  }

  get #range(): IDBKeyRange {
    return IDBKeyRange.bound([this.fileName, 0], [this.fileName, Number.POSITIVE_INFINITY]);
  }
}
