import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { ORIGIN, trusted } from '../origin/asset-router.ts';
import { permissionPolicy } from './permissions.ts';

const microphone = { kind: 'media', mediaTypes: ['audio'] } as const;
const camera = { kind: 'media', mediaTypes: ['video'] } as const;

let file: string;
beforeEach(() => {
  const folder = mkdtempSync(join(tmpdir(), 'permissions-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  file = join(folder, 'permissions.json');
});

function start(isSelfCheck = false) {
  const rights = new Set<string>();
  const prompt = vi.fn(async () => true);
  const grant = async (right: string) => void rights.add(right);
  return { policy: permissionPolicy({ trusted, file, prompt, grant, isSelfCheck }), prompt, rights };
}

test('the microphone is asked for once, is remembered at the next start, and isn’t the camera', async () => {
  const first = start();
  const together = [first.policy.request(ORIGIN, microphone), first.policy.request(ORIGIN, microphone)];
  expect(await Promise.all(together)).toEqual([true, true]);
  expect(first.prompt).toHaveBeenCalledOnce();
  expect(statSync(file).mode & 0o777).toBe(0o600);

  const { policy, prompt, rights } = start();
  await policy.open();
  prompt.mockResolvedValue(false);
  expect(await policy.request(ORIGIN, microphone)).toBe(true);
  expect(await policy.request(ORIGIN, camera)).toBe(false);
  expect(await policy.request(ORIGIN, { kind: 'media' })).toBe(false);
  expect([rights.has('microphone'), rights.has('camera')]).toEqual([true, false]);
});

test('both together allow each alone, until the reset', async () => {
  const { policy, prompt } = start();
  await policy.request(ORIGIN, { kind: 'media', mediaTypes: ['video', 'audio'] });
  expect(readFileSync(file, 'utf8')).toBe('{"media:audio,video":true,"media:audio":true,"media:video":true}');
  expect(await policy.request(ORIGIN, camera)).toBe(true);
  expect(prompt).toHaveBeenCalledOnce();

  policy.reset();
  expect(readFileSync(file, 'utf8')).toBe('{}');
  prompt.mockRejectedValue(new Error('The page has ended'));
  expect(await policy.request(ORIGIN, camera)).toBe(false);
});

test.each([
  ['an automatic kind', ORIGIN, 'fullscreen', false, true],
  ['an unknown kind', ORIGIN, 'geolocation', false, false],
  ['another site, for an automatic kind', 'https://example.org/', 'fullscreen', false, false],
  ['another site, for a remembered kind', 'https://example.org/', 'midi', false, false],
  ['the self-check, for a remembered kind', ORIGIN, 'midi', true, false],
])('nobody is asked about %s', async (_, address, kind, isSelfCheck, isAllowed) => {
  writeFileSync(file, '{"midi":true}');
  const { policy, prompt } = start(isSelfCheck);
  expect(await policy.request(address, { kind })).toBe(isAllowed);
  expect(prompt).not.toHaveBeenCalled();
});

test('a grant that can’t be written lasts for this run', async () => {
  file = join(file, 'nowhere');
  const { policy } = start();
  expect(await policy.request(ORIGIN, { kind: 'midi' })).toBe(true);
  expect(policy.check(ORIGIN, { kind: 'midi' })).toBe(true);
});
