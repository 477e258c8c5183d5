/*
 * Fetches one 32-byte key from the desktop's Secret Service, or makes it and stores it there.
 * Requests go through `#call`; where the service answers with a prompt, `#answer` runs it and
 * waits for its outcome. `findOrMakeKey` creates an item only after two searches by `findKey`,
 * before and after the default collection is unlocked. Nothing here keeps two overlapping calls
 * apart, so the caller has to let them take turns.
 */
import { randomBytes } from 'node:crypto';
import { type SessionBus, unwrap } from './session-bus.ts';

export const SECRET_SERVICE = 'org.freedesktop.secrets';
const ROOT = '/org/freedesktop/secrets';
/** The path that stands for none. */
const NONE = '/';
const attributes = [
  ['application', 'corvellan-halvane'],
  ['purpose', 'sealing-key'],
];

/** Somebody would have to type the keyring's password. */
export class Locked extends Error {}

/** Our one key in the desktop's Secret Service. */
export class Keyring {
  readonly #bus: SessionBus;

  constructor(bus: SessionBus) {
    this.#bus = bus;
  }

  /** Nothing when there is none. A locked one is not a missing one. */
  async findKey(mayAsk: boolean): Promise<Buffer | undefined> {
    // The service answers with two lists, unlocked items first. Flattened in this order, an item
    // that can be read at once is taken before a locked one.
    const [open, locked] = await this.#call(ROOT, 'Service.SearchItems', 'a{ss}', attributes);
    const [item] = [open, locked].flat();
    if (typeof item !== 'string') return;
    if ([locked].flat().includes(item)) {
      if (!mayAsk) throw new Locked();
      await this.#unlock(item);
    }
    const [secret] = await this.#call(item, 'Item.GetSecret', 'o', await this.#session());
    // A secret is a structure of session, parameters, value and content type; only the third is
    // needed. Its text is hexadecimal.
    const [, , value] = Array.isArray(secret) ? secret : [];
    return Buffer.from(String(value), 'hex');
  }

  async findOrMakeKey(): Promise<Buffer> {
    const known = await this.findKey(true);
    if (known) return known;
    const collection = await this.#defaultCollection();
    await this.#unlock(collection);
    // Some services show nothing of a locked collection.
    const hidden = await this.findKey(true);
    if (hidden) return hidden;
    const key = randomBytes(32);
    const properties = [
      ['org.freedesktop.Secret.Item.Label', ['s', 'Corvellan Halvane camera logins']],
      ['org.freedesktop.Secret.Item.Attributes', ['a{ss}', attributes]],
    ];
    // Stored as text: 32 bytes become 64 hexadecimal characters, which `findKey` turns back into
    // the same 32 bytes.
    const secret = [await this.#session(), Buffer.alloc(0), Buffer.from(key.toString('hex')), 'text/plain'];
    const [, prompt] = await this.#call(
      collection,
      'Collection.CreateItem',
      'a{sv}(oayays)b',
      properties,
      secret,
      false,
    );
    // Waited for before the key is handed out: a dismissed prompt rejects, so nothing gets sealed
    // with a key that was not stored.
    await this.#answer(prompt);
    return key;
  }

  async #defaultCollection(): Promise<string> {
    const [known] = await this.#call(ROOT, 'Service.ReadAlias', 's', 'default');
    if (known !== NONE) return String(known);
    const properties = [['org.freedesktop.Secret.Collection.Label', ['s', 'Default keyring']]];
    const [made, prompt] = await this.#call(ROOT, 'Service.CreateCollection', 'a{sv}s', properties, 'default');
    // A prompt's result carries the path of the new collection. Without a prompt `#answer` gives
    // undefined, and the path from the direct answer counts.
    return String((await this.#answer(prompt)) ?? made);
  }

  async #session(): Promise<unknown> {
    const [, session] = await this.#call(ROOT, 'Service.OpenSession', 'sv', 'plain', ['s', '']);
    return session;
  }

  async #unlock(path: string): Promise<void> {
    const [, prompt] = await this.#call(ROOT, 'Service.Unlock', 'ao', [path]);
    await this.#answer(prompt);
  }

  /** Has the desktop put its question, if it has one, and waits for the person. */
  async #answer(prompt: unknown): Promise<unknown> {
    if (prompt === NONE) return;
    const path = String(prompt);
    const completed = { path, interface: 'org.freedesktop.Secret.Prompt', member: 'Completed' };
    return new Promise((resolve, reject) => {
      // Dismissal, a lost service, an ended bus and a failed call all end as `Locked`. Only the
      // first outcome settles the promise.
      const stayLocked = () => reject(new Locked());
      void this.#bus.ended.then(stayLocked);
      // Both listeners stand before the prompt is started, or a quick `Completed` could be missed
      // and the wait would not end.
      Promise.all([
        this.#bus.listen(completed, ([isDismissed, result]) => (isDismissed ? stayLocked() : resolve(unwrap(result)))),
        this.#bus.watchName(SECRET_SERVICE, (isThere) => isThere || stayLocked()),
      ])
        .then(() => this.#call(path, 'Prompt.Prompt', 's', ''))
        .catch(stayLocked);
    });
  }

  #call(path: string, method: `${string}.${string}`, signature: string, ...body: unknown[]) {
    // `Service.Unlock` becomes the member `Unlock` of the interface
    // `org.freedesktop.Secret.Service`.
    const [kind, member = ''] = method.split('.');
    const place = { destination: SECRET_SERVICE, path, interface: `org.freedesktop.Secret.${kind}` };
    return this.#bus.callForAll({ ...place, member, signature, body });
  }
}
