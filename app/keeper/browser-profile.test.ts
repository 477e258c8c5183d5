import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { prepareProfile, profileFolderOf } from './browser-profile.ts';

test.each([
  ['cut short by a full disk', '', {}],
  ['begun anew by the browser', '{"zoom":2}', { zoom: 2 }],
  ['of an earlier version', '{"credentials_enable_service":false,"profile":{"name":"A"}}', { profile: { name: 'A' } }],
])('with preferences %s, the browser still offers to save no password, and throws no data away', (_, text, kept) => {
  const folder = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'Default', 'Preferences');
  prepareProfile(folder, 'https://console.test');
  writeFileSync(file, text);
  prepareProfile(folder, 'https://console.test');
  const found = JSON.parse(readFileSync(file, 'utf8'));
  expect(found).toMatchObject({ ...kept, credentials_enable_service: false });
  expect(found.profile.content_settings.exceptions).toEqual({
    durable_storage: { 'https://console.test:443,*': { setting: 1 } },
  });
});

test('a snap keeps the profile where it may write, takes along what was there, and leaves it to the next browser', () => {
  const home = mkdtempSync(join(tmpdir(), 'home-'));
  onTestFinished(() => rmSync(home, { recursive: true }));
  const [data, snap] = [join(home, '.local/share/corvellan-halvane'), join(home, 'chromium-browser')];
  writeFileSync(snap, '#!/bin/sh\nexec /snap/bin/chromium "$@"\n');
  const own = profileFolderOf(data, process.execPath, home);
  expect(own).toBe(join(data, 'corvellan-desktop'));
  mkdirSync(own, { recursive: true });
  writeFileSync(join(own, 'songs'), 'Dawn');
  const moved = profileFolderOf(data, snap, home);
  expect(moved.startsWith(join(home, 'snap/chromium/common'))).toBe(true);
  expect(readFileSync(join(moved, 'songs'), 'utf8')).toBe('Dawn');
  expect(profileFolderOf(data, process.execPath, home)).toBe(moved);
});
