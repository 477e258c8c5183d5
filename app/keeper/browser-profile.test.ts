import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { needsKeyring, prepareProfile, profileFolderOf } from './browser-profile.ts';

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

test.each([
  ['the same disk', 'takes it home', tmpdir()],
  ['another disk', 'uses it there', '/dev/shm'],
])('a snap takes the profile along from %s to where it may write, and the next browser %s', (_, next, disk) => {
  const [home, data] = [mkdtempSync(join(tmpdir(), 'home-')), mkdtempSync(join(disk, 'corvellan-halvane-'))];
  onTestFinished(() => [home, data].forEach((folder) => void rmSync(folder, { recursive: true })));
  const snap = join(home, 'chromium-browser');
  writeFileSync(snap, '#!/bin/sh\nexec /snap/bin/chromium "$@"\n');
  const own = profileFolderOf(data, process.execPath, home);
  expect(own).toBe(join(data, 'corvellan-desktop'));
  mkdirSync(own, { recursive: true });
  writeFileSync(join(own, 'songs'), 'Dawn');
  const moved = profileFolderOf(data, snap, home);
  expect(moved.startsWith(join(home, 'snap/chromium/common'))).toBe(true);
  expect(readFileSync(join(moved, 'songs'), 'utf8')).toBe('Dawn');
  const used = profileFolderOf(data, process.execPath, home);
  expect(used).toBe(next === 'takes it home' ? own : moved);
  expect(readFileSync(join(used, 'songs'), 'utf8')).toBe('Dawn');
});

test.each([
  ['the keyring', 'corvellan-sessionv11', true],
  ['the browser alone', 'corvellan-sessionv10', false],
])('who is signed in by a cookie that %s can open stays so', (_, row, needed) => {
  const profile = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(profile, { recursive: true }));
  expect(needsKeyring(profile)).toBe(false);
  mkdirSync(join(profile, 'Default'));
  writeFileSync(join(profile, 'Default/Cookies'), `console.example${row}\x9f/`, 'latin1');
  expect(needsKeyring(profile)).toBe(needed);
});
