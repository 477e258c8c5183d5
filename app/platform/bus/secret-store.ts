/*
 * Seals texts with a key from the desktop's keyring and opens them again. `seal` and `unseal` get
 * the key through `#keyBy`, which lets callers take turns, connects to the bus only for the talk
 * and then keeps the key in memory. `unseal` cuts the bytes where `seal` joined them: nonce, tag,
 * hidden text.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { inTurn } from '../../shared/in-turn.ts';
import type { SecretStore } from '../platform.ts';
import { Keyring, Locked, SECRET_SERVICE } from './keyring.ts';
import { SessionBus } from './session-bus.ts';

const CIPHER = 'aes-256-gcm';
/**
 * In bytes: a text of 6 bytes is sealed as 12 + 16 + 6 = 34, before base64.
 */
const [NONCE, TAG] = [12, 16];

/** Without the desktop's Secret Service nothing is sealed: a key in a file beside the secrets would protect nothing. */
export class DesktopSecretStore implements SecretStore {
  readonly #address: string | undefined;
  #isSecure = false;
  #key: Buffer | undefined;
  /** One talk at a time: two would ask the person twice, or make two keys. */
  readonly #inTurn = inTurn();

  constructor(address?: string) {
    this.#address = address;
  }

  async isSecure(): Promise<boolean> {
    // Only a yes is kept; after a no the next call asks again. A service that the bus can start on
    // demand counts too.
    this.#isSecure ||= await this.#onBus(async (bus) => {
      const names = await Promise.all([bus.askDaemon('ListNames'), bus.askDaemon('ListActivatableNames')]);
      return names.flat().includes(SECRET_SERVICE);
    }).catch(() => false);
    return this.#isSecure;
  }

  async seal(text: string): Promise<string> {
    // New for each text: GCM loses its protection when a nonce is used twice with one key.
    const nonce = randomBytes(NONCE);
    const cipher = createCipheriv(CIPHER, await this.#keyBy((keyring) => keyring.findOrMakeKey()), nonce);
    const hidden = Buffer.concat([cipher.update(text), cipher.final()]);
    return Buffer.concat([nonce, cipher.getAuthTag(), hidden]).toString('base64');
  }

  async unseal(sealed: string, how: 'asking' | 'unasked'): Promise<string | undefined> {
    const bytes = Buffer.from(sealed, 'base64');
    try {
      const key = await this.#keyBy((keyring) => keyring.findKey(how === 'asking'));
      const cipher = createDecipheriv(CIPHER, key, bytes.subarray(0, NONCE), { authTagLength: TAG });
      cipher.setAuthTag(bytes.subarray(NONCE, NONCE + TAG));
      return Buffer.concat([cipher.update(bytes.subarray(NONCE + TAG)), cipher.final()]).toString();
    } catch (problem) {
      // Undefined thus means that the keyring is locked. A damaged text or a missing key throws.
      if (!(problem instanceof Locked)) throw problem;
    }
  }

  #keyBy(fetch: (keyring: Keyring) => Promise<Buffer | undefined>): Promise<Buffer> {
    return this.#inTurn(async () => {
      // A failed or empty fetch leaves the field unset, so the next caller tries again.
      this.#key ??= await this.#onBus((bus) => fetch(new Keyring(bus)));
      if (!this.#key) throw new Error('The keyring holds no key of ours');
      return this.#key;
    });
  }

  async #onBus<T>(talk: (bus: SessionBus) => Promise<T>): Promise<T> {
    const bus = await SessionBus.open(this.#address);
    if (!bus) throw new Error('The desktop has no message bus');
    return talk(bus).finally(() => bus.close());
  }
}
