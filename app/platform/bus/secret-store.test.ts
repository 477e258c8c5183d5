/*
 * Runs `DesktopSecretStore` with a message bus and a keyring of the test's own: texts are sealed
 * by one store and opened by others, then the keyring is locked.
 */
import { expect, onTestFinished, test } from 'vitest';
import { openKeyring } from '../../../e2e/peers/keyring.ts';
import { DesktopSecretStore } from './secret-store.ts';
import { startBus } from './testing/start-bus.ts';

test('what is sealed opens after a new start, and a locked key is waited for and never replaced', async () => {
  // Without a display the keyring's question for its password ends as if dismissed.
  const env = { ...process.env, DISPLAY: '', WAYLAND_DISPLAY: '' };
  const { address } = await startBus(env);
  const keyring = await openKeyring(address);
  onTestFinished(keyring.close);
  // A new store has no key in memory, so it must fetch it from the keyring.
  const start = () => new DesktopSecretStore(address);

  const first = start();
  expect(await first.isSecure()).toBe(true);
  // Both start before a key exists, yet must end up with the same one.
  const [one, other] = await Promise.all([first.seal('pulpit'), first.seal('choir')]);
  expect(Buffer.from(one, 'base64').includes('pulpit')).toBe(false);
  expect([await start().unseal(one, 'unasked'), await start().unseal(other, 'unasked')]).toEqual(['pulpit', 'choir']);
  // 16 characters of base64 are 12 bytes, just the nonce. With another text's nonce the tag
  // doesn't match.
  await expect(start().unseal(one.slice(0, 16) + other.slice(16), 'unasked')).rejects.toThrow();

  keyring.lock();
  expect(await start().unseal(one, 'unasked')).toBeUndefined();
  await expect(start().seal('balcony')).rejects.toThrow();
});

test('without the service nothing is sealed', async () => {
  const store = new DesktopSecretStore('');
  expect(await store.isSecure()).toBe(false);
  await expect(store.seal('pulpit')).rejects.toThrow();
});
