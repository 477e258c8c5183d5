import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { asRecord } from '../shared/record.ts';

const settings = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  download_bubble: { partial_view_enabled: false },
};

/** Makes the browser's profile. In it the browser offers nothing of its own: its offers would cover the console. */
export function prepareProfile(folder: string): void {
  const file = join(folder, 'Default', 'Preferences');
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 });
  // The browser keeps the file since the first start, and begins it anew when it finds it damaged.
  const kept = read(file);
  if (kept.credentials_enable_service === false) return;
  try {
    writeFileSync(`${file}.new`, JSON.stringify({ ...kept, ...settings }));
    renameSync(`${file}.new`, file);
  } catch {
    // The disk is full: the next start tries again.
  }
}

function read(file: string) {
  try {
    return asRecord(JSON.parse(readFileSync(file, 'utf8')));
  } catch {
    return {};
  }
}
