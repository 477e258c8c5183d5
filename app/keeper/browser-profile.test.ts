import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { prepareProfile } from './browser-profile.ts';

test.each([
  ['cut short by a full disk', '', {}],
  ['begun anew by the browser', '{"zoom":2}', { zoom: 2 }],
])('with preferences %s, the browser still offers to save no password', (_, text, kept) => {
  const folder = mkdtempSync(join(tmpdir(), 'profile-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const file = join(folder, 'Default', 'Preferences');
  prepareProfile(folder);
  writeFileSync(file, text);
  prepareProfile(folder);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toMatchObject({ ...kept, credentials_enable_service: false });
});
