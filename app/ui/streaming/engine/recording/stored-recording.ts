import { type DBSchema, type IDBPDatabase, openDB } from 'idb';
import { inTurn } from '../../../../shared/in-turn.ts';

type Heading = {
  /** The account. */
  readonly owner: string;
  readonly fileName: string;
  readonly type: string;
  /** Wall clock: the disk has it up to there. */
  readonly until?: number;
  /** It was stopped, and the disk has all of it. */
  readonly isOver?: boolean;
};

type Part = { readonly data: Blob; readonly until: number };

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
  #heading: Heading;
  /** By position: those that the disk refused. */
  readonly #unstored = new Map<number, Part>();
  #count = 0;
  /** When the newest part came. It holds what was seen before that, on a busy computer seconds before. */
  #cameAt = Date.now();
  #isOver = false;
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

  /** Wall clock: what came later went with the page that recorded it. Nothing for one that was stopped. */
  get brokeOffAt(): number | undefined {
    return this.#heading.isOver ? undefined : this.#heading.until;
  }

  /** Whether the disk took it. If not, it waits in memory. */
  add(data: Blob): Promise<boolean> {
    this.#unstored.set(this.#count++, { data, until: this.#cameAt });
    this.#cameAt = Date.now();
    return this.store();
  }

  /** Nothing follows. Like `store` otherwise. */
  end(): Promise<boolean> {
    this.#isOver = true;
    return this.store();
  }

  get #isWaiting(): boolean {
    return this.#unstored.size > 0 || (this.#isOver && !this.#heading.isOver);
  }

  /** Gives the disk what waits in memory, and tells whether it took all of it. */
  async store(): Promise<boolean> {
    const write = async (database: IDBPDatabase<Schema>) => {
      for (const [position, { data, until }] of this.#unstored) {
        const writing = database.transaction(['recordings', 'parts'], 'readwrite');
        const heading = { ...this.#heading, until };
        await Promise.all([
          writing.objectStore('recordings').put(heading),
          writing.objectStore('parts').put(data, [this.fileName, position]),
          writing.done,
        ]);
        this.#heading = heading;
        this.#unstored.delete(position);
      }
      if (!this.#isOver) return;
      const heading = { ...this.#heading, isOver: true };
      await database.put('recordings', heading);
      this.#heading = heading;
    };
    await this.#afterWrites(async () => {
      if (this.#isWaiting) await withDatabase(write);
    }).catch(() => {});
    return !this.#isWaiting;
  }

  /** The parts stay on the disk: hours of it fit into no memory. Fails while the disk is too full to open them. */
  file(): Promise<Blob> {
    return this.#afterWrites(async () => {
      const isAllInMemory = this.#count > 0 && this.#unstored.size === this.#count;
      const parts = isAllInMemory ? [] : await withDatabase((database) => database.getAll('parts', this.#range));
      for (const [position, { data }] of this.#unstored) parts.splice(position, 0, data);
      return new Blob(parts, { type: this.#heading.type });
    });
  }

  /** A file that was made of it stays readable while somebody holds it. */
  async forget(): Promise<void> {
    this.#unstored.clear();
    this.#heading = { ...this.#heading, isOver: true };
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
