import { type DBSchema, type IDBPDatabase, type IDBPTransaction, openDB } from 'idb';
import { Refusal } from '../../../shared/refusal.ts';
import {
  type GlobalSnapshot,
  refuseLongSnapshot,
  type SnapshotMetadata,
  validateGlobalSnapshot,
} from '../model/global-snapshot.ts';
import { normalizeOwner, PROJECT_SCOPE } from '../model/owner.ts';

type Key = [owner: string, id: string];

interface Schema extends DBSchema {
  snapshots: { key: Key; value: GlobalSnapshot; indexes: { owner: string } };
  metadata: { key: Key; value: SnapshotMetadata | RecoveryMark; indexes: { owner: string } };
}

/** Tells that an account's snapshots of older projects have been looked through. */
type RecoveryMark = { readonly owner: string; readonly id: string };

type Writing = IDBPTransaction<Schema, ['snapshots', 'metadata'], 'readwrite'>;

const NAME = 'corvellan-global-snapshots-v1';
const RECOVERED = 'project-snapshots-recovered-v1';

export async function openSnapshotDb(): Promise<IDBPDatabase<Schema>> {
  try {
    return await openDB<Schema>(NAME, 1, {
      upgrade(fresh) {
        for (const name of ['snapshots', 'metadata'] as const) {
          fresh.createObjectStore(name, { keyPath: ['owner', 'id'] }).createIndex('owner', 'owner');
        }
      },
    });
  } catch {
    throw new Refusal('Snapshot storage is unavailable');
  }
}

/** The account's snapshots, the oldest first. */
export async function listSnapshots(email: string): Promise<readonly SnapshotMetadata[]> {
  const database = await openSnapshotDb();
  try {
    const rows = (await database.getAllFromIndex('metadata', 'owner', normalizeOwner(email))) as SnapshotMetadata[];
    const bornAt = ({ createdAt, savedAt }: SnapshotMetadata): string => createdAt || savedAt;
    return rows.sort((a, b) => (bornAt(a) < bornAt(b) ? -1 : Number(bornAt(a) > bornAt(b))));
  } finally {
    database.close();
  }
}

export async function readSnapshot(email: string, id: string): Promise<GlobalSnapshot> {
  const database = await openSnapshotDb();
  try {
    const snapshot = await database.get('snapshots', [normalizeOwner(email), id]);
    validateGlobalSnapshot(snapshot, email);
    return snapshot;
  } finally {
    database.close();
  }
}

export async function saveSnapshot(snapshot: GlobalSnapshot, email: string): Promise<void> {
  validateGlobalSnapshot(snapshot, email);
  refuseLongSnapshot(snapshot);
  await write('Snapshot could not be saved; existing snapshots are unchanged', (stores) => put(stores, snapshot));
}

export async function deleteSnapshot(email: string, id: string): Promise<void> {
  const key: Key = [normalizeOwner(email), id];
  await write('Snapshot could not be deleted', async (stores) => {
    await stores.objectStore('snapshots').delete(key);
    await stores.objectStore('metadata').delete(key);
  });
}

/** These snapshots in place of all that the account had. */
export async function replaceOwnerSnapshotLibrary(email: string, snapshots: readonly GlobalSnapshot[]): Promise<void> {
  for (const snapshot of snapshots) validateGlobalSnapshot(snapshot, email);
  await write('Project snapshot library could not be restored', async (stores) => {
    for (const name of ['snapshots', 'metadata'] as const) {
      const store = stores.objectStore(name);
      for (const key of await store.index('owner').getAllKeys(normalizeOwner(email))) await store.delete(key);
    }
    for (const snapshot of snapshots) await put(stores, snapshot);
  });
}

/**
 * Snapshots used to belong to one project each. Once an account, they are copied to where the account finds them all;
 * of two with one id the newer stays.
 */
export async function recoverProjectScopedSnapshots(email: string): Promise<void> {
  const owner = normalizeOwner(email);
  const mark: RecoveryMark = { owner: `${owner}::migration`, id: RECOVERED };
  await write('Saved snapshot recovery failed; existing data preserved', async (stores) => {
    if (await stores.objectStore('metadata').get([mark.owner, mark.id])) return;
    const first = owner + PROJECT_SCOPE;
    const scoped = IDBKeyRange.bound(first, `${first}\uffff`);
    for (const row of await stores.objectStore('snapshots').index('owner').getAll(scoped)) {
      const copy = { ...row, owner };
      if (!isSound(row, row.owner) || !isSound(copy, owner)) continue;
      const known = await stores.objectStore('snapshots').get([owner, row.id]);
      if (!known || copy.savedAt > known.savedAt) await put(stores, copy);
    }
    await stores.objectStore('metadata').put(mark);
  });
}

function isSound(snapshot: GlobalSnapshot, owner: string): boolean {
  try {
    validateGlobalSnapshot(snapshot, owner);
    return true;
  } catch {
    return false;
  }
}

async function put(stores: Writing, snapshot: GlobalSnapshot): Promise<void> {
  const { sections, ...metadata } = snapshot;
  await stores.objectStore('snapshots').put(snapshot);
  await stores.objectStore('metadata').put(metadata);
}

/** One transaction over both stores: all of it happens, or nothing. */
async function write(refusal: string, change: (stores: Writing) => Promise<void>): Promise<void> {
  const database = await openSnapshotDb();
  try {
    const stores = database.transaction(['snapshots', 'metadata'], 'readwrite');
    const done = stores.done.then(
      () => true,
      () => false,
    );
    const changed = await change(stores).then(
      () => true,
      () => false,
    );
    if (!changed) abort(stores);
    if (!(await done)) throw new Refusal(refusal);
  } finally {
    database.close();
  }
}

function abort(stores: Writing): void {
  try {
    stores.abort();
  } catch {
    // A request that failed has ended it already.
  }
}
