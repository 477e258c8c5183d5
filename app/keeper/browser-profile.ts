import { cpSync, existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { isSnap } from '../../scripts/find-chromium.mjs';
import { asRecord } from '../shared/record.ts';

const settings = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  download_bubble: { partial_view_enabled: false },
};

const ALLOWED = 1;

/**
 * Where the browser keeps all that the console stores. A snap may write into no hidden folder of the person's but its
 * own, which goes when the snap is removed: the next browser takes the profile home, where no copy is needed for that.
 */
export function profileFolderOf(dataFolder: string, browser: string, home: string): string {
  const own = join(dataFolder, 'corvellan-desktop');
  const ofSnap = join(home, 'snap/chromium/common', own);
  const isForSnap = isSnap(browser);
  if (!isForSnap) takeHome(ofSnap, own);
  if (existsSync(ofSnap)) return ofSnap;
  if (!isForSnap) return own;
  mkdirSync(dirname(ofSnap), { recursive: true, mode: 0o700 });
  if (existsSync(own)) move(own, ofSnap);
  return ofSnap;
}

function takeHome(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch {
    // There is none, or it is on another disk, and is used where it lies: this one may have no room for it.
  }
}

function move(from: string, to: string): void {
  try {
    renameSync(from, to);
  } catch {
    // It is on another disk. Half a copy must not be taken for the profile at the next start.
    const copy = `${to}.new`;
    rmSync(copy, { recursive: true, force: true });
    cpSync(from, copy, { recursive: true, verbatimSymlinks: true });
    renameSync(copy, to);
  }
}

/**
 * Whether somebody is signed in by a cookie that only the desktop's keyring can open: without it they would have to sign in
 * again, perhaps on a Sunday morning.
 */
export function needsKeyring(profileFolder: string): boolean {
  try {
    return /corvellan-(session|admin)v11/.test(readFileSync(join(profileFolder, 'Default/Cookies'), 'latin1'));
  } catch {
    return false;
  }
}

/**
 * Makes the browser's profile. In it the browser offers nothing of its own: its offers would cover the console. And it
 * keeps what the origin has stored: from any other it takes everything, also in use, once the disk is nearly full, as
 * recordings leave it.
 */
export function prepareProfile(folder: string, origin: string): void {
  const file = join(folder, 'Default', 'Preferences');
  mkdirSync(join(folder, 'Default'), { recursive: true, mode: 0o700 });
  // The browser keeps the file since the first start, and begins it anew when it finds it damaged.
  const kept = read(file);
  const profile = asRecord(kept.profile);
  const rules = asRecord(profile.content_settings);
  const exceptions = asRecord(rules.exceptions);
  const durable = asRecord(exceptions.durable_storage);
  const site = `${origin}:443,*`;
  if (kept.credentials_enable_service === false && durable[site]) return;
  const durable_storage = { ...durable, [site]: { setting: ALLOWED } };
  const content_settings = { ...rules, exceptions: { ...exceptions, durable_storage } };
  try {
    writeFileSync(`${file}.new`, JSON.stringify({ ...kept, ...settings, profile: { ...profile, content_settings } }));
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
