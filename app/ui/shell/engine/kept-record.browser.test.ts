/*
 * Runs KeptRecord against the browser's real IndexedDB and compares what lies on disk afterwards:
 * the record, `:previous` and `:corrupt`. Each window is played by a store of its own under a
 * shared random key, so tests don't meet each other's records. The first group of tests runs with
 * and without `atOnce`, as both ways of writing must leave the same on disk. Failing writes come
 * from patched IndexedDB prototypes, which stay patched until room is made or the test ends.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { KeptRecord, type KeptRules } from './kept-record.ts';
import { openKeyValueStore } from './storage.ts';

const rules: KeptRules<string[]> = { read: (text) => JSON.parse(text), overtaken: 'Another window was faster' };
const NONE = 'No copy';

/**
 * Each call opens another store, so two calls with one key behave as two windows. A rule given in
 * `more` wins over the shared ones.
 */
async function openWindow(key: string, more?: Partial<KeptRules<string[]>>) {
  const store = await openKeyValueStore();
  onTestFinished(() => store.close());
  return { store, record: new KeptRecord(store, key, { ...rules, ...more }) };
}

/** What a new window finds: the record, the copy before, and what was set aside. */
async function onDisk(key: string): Promise<unknown[]> {
  // A fresh store is asked, because the one under test may remember a text that the disk has
  // refused.
  const { store } = await openWindow(key);
  return ['', ':previous', ':corrupt'].map((suffix) => store.get(key + suffix));
}

async function stored(...values: readonly string[]): Promise<string> {
  const key = crypto.randomUUID();
  const { store } = await openWindow(key);
  // The first value becomes the record and the second its `:previous`; there is no suffix for a
  // third.
  for (const [at, value] of values.entries()) await store.set(key + ['', ':previous'][at], value);
  return key;
}

/** What is asked for is undone at the end, as by a full disk. Gives the way to make room. */
function fillDisk(): () => void {
  // Taken before the spy is in place; otherwise the mock would call itself.
  const { put } = IDBObjectStore.prototype;
  vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (this: IDBObjectStore, ...args) {
    const request = put.apply(this, args);
    // The request itself succeeds and only then is its transaction aborted, so a writer that
    // trusts the request alone would take the save for done.
    request.onsuccess = () => this.transaction.abort();
    return request;
  });
  // An explicit commit would end the transaction before the abort above gets its turn, so it
  // aborts too.
  vi.spyOn(IDBTransaction.prototype, 'commit').mockImplementation(function (this: IDBTransaction) {
    this.abort();
  });
  onTestFinished(() => void vi.restoreAllMocks());
  return vi.restoreAllMocks;
}

describe.each([{ atOnce: false }, { atOnce: true }])('%o', (how) => {
  test('what a save replaces lives on once, and an unchanged record leaves it alone', async () => {
    const key = await stored();
    const { record } = await openWindow(key, how);
    expect(() => record.previous(NONE)).toThrow(NONE);
    await record.save(['a']);
    await record.save(['b']);
    await record.save(['b']);
    expect(await onDisk(key)).toEqual(['["b"]', '["a"]', undefined]);
  });

  test('two saves in a row are no other window', async () => {
    const key = await stored('["a"]');
    const { record } = await openWindow(key, how);
    // None waits for the one before. The record goes from a to b, c and back to a, so the `["a"]`
    // that `:previous` holds after d is the third save's, not the one stored at the start.
    await Promise.all([record.save(['b']), record.save(['c']), record.save(['a'])]);
    await record.save(['d']);
    expect(await onDisk(key)).toEqual(['["d"]', '["a"]', undefined]);
  });

  test('a full disk loses neither copy, and the next save finds room', async () => {
    const key = await stored('["b"]', '["a"]');
    const { record } = await openWindow(key, how);
    const makeRoom = fillDisk();
    await expect(record.save(['c'])).rejects.toThrow();
    await expect(record.startAnew(['c'])).rejects.toThrow();
    makeRoom();
    expect(await onDisk(key)).toEqual(['["b"]', '["a"]', undefined]);
    await record.save(['c']);
    expect(await onDisk(key)).toEqual(['["c"]', '["b"]', undefined]);
  });

  test('what another window saved is not written over, until it has been read', async () => {
    const key = await stored('["a"]');
    const [first, second] = [await openWindow(key, how), await openWindow(key, how)];
    await first.record.save(['b']);
    // The second store hears of the other window's save with some delay.
    await expect.poll(() => second.store.get(key)).toBe('["b"]');
    await expect(second.record.save(['c'])).rejects.toThrow(rules.overtaken);
    // Without `mayInsist`, a refusal leaves the record's expectation at `["a"]`, so trying again
    // changes nothing. Only `read()` takes up `["b"]`, and then the save goes through.
    await expect(second.record.save(['c'])).rejects.toThrow(rules.overtaken);
    expect(second.record.read()).toEqual(['b']);
    await second.record.save(['c']);
    expect(await onDisk(key)).toEqual(['["c"]', '["b"]', undefined]);
  });

  test('what can’t be read goes only by the operator’s wish, and is set aside', async () => {
    const key = await stored('{torn', '["a"]');
    const { record } = await openWindow(key, how);
    expect(() => record.read()).toThrow(SyntaxError);
    await expect(record.save(['b'])).rejects.toThrow(SyntaxError);
    expect(await onDisk(key)).toEqual(['{torn', '["a"]', undefined]);

    // The damaged text goes to `:corrupt` and not to `:previous`, so the good copy that was just
    // read from there stays.
    await record.startAnew(record.previous(NONE));
    expect(await onDisk(key)).toEqual(['["a"]', '["a"]', '{torn']);
  });

  test('after an import every save goes through, and the first sets aside what was damaged', async () => {
    const key = await stored('{torn', '["a"]');
    const { record } = await openWindow(key, how);
    record.giveUpStored();
    const makeRoom = fillDisk();
    // The failed save never settles the record: it stays given up and damaged, and the next save
    // still replaces `{torn` and sets it aside under `:corrupt`. The one after that uses
    // `:previous` again.
    await expect(record.save(['b'])).rejects.toThrow();
    makeRoom();
    await record.save(['b']);
    expect(await onDisk(key)).toEqual(['["b"]', '["a"]', '{torn']);
    await record.save(['c']);
    expect(await onDisk(key)).toEqual(['["c"]', '["b"]', '{torn']);
  });
});

test('what is saved at once is there for the next production of the window, also on a full disk', async () => {
  const key = await stored('["b"]', '["a"]');
  const { store, record } = await openWindow(key, { atOnce: true });
  const makeRoom = fillDisk();
  const saving = record.save(['c']);
  // Made before the save has ended: the store must already hand out `["c"]`, though the disk will
  // refuse it.
  const next = new KeptRecord(store, key, { ...rules, atOnce: true });
  expect(next.value).toEqual(['c']);
  await expect(saving).rejects.toThrow();
  makeRoom();
  expect(await onDisk(key)).toEqual(['["b"]', '["a"]', undefined]);
  // This record was built on `["c"]`, which never reached the disk. Its save must neither count as
  // unchanged nor as overtaken, and `["b"]` becomes the copy before.
  await next.save(['c']);
  expect(await onDisk(key)).toEqual(['["c"]', '["b"]', undefined]);
});

test('of two windows that save at the same moment one is refused, and may insist', async () => {
  const key = await stored('["a"]');
  const windows = [await openWindow(key, { mayInsist: true }), await openWindow(key, { mayInsist: true })];
  const results = await Promise.allSettled(windows.map(({ record }, at) => record.save([`window ${at}`])));
  const loser = results.findIndex(({ status }) => status === 'rejected');
  expect(results.filter(({ status }) => status === 'rejected')).toHaveLength(1);
  const { store, record } = windows[loser] as (typeof windows)[number];
  // Insisting replaces whatever the loser's own store shows at that moment, so the winner's text
  // must have arrived there first to end up under `:previous`.
  await expect.poll(() => store.get(key)).toBe(`["window ${1 - loser}"]`);
  await record.save(['mine']);
  expect(await onDisk(key)).toEqual(['["mine"]', `["window ${1 - loser}"]`, undefined]);
});
