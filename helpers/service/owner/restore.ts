/*
 * Turns an encrypted backup back into a data folder. The manifest is decrypted first, with a key
 * derived from the passphrase; its digests then vouch for the other parts, which lie beside it and
 * open with the same key. The listed parts are read through once before the first write, so a
 * wrong passphrase or a changed part leaves the folder as it was. A failure while writing empties
 * the folder again.
 */
import { createDecipheriv, createHash, pbkdf2Sync } from 'node:crypto';
import { appendFileSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { basename, dirname, join, resolve, sep } from 'node:path';
import {
  BACKUP_FORMAT,
  backupMagic,
  type IndexedFile,
  KEY_ROUNDS,
  partName,
  type RecoveryBackupManifest,
  SALT_BYTES,
  VECTOR_BYTES,
} from '../../../app/shared/recovery-backup.ts';
import { Refusal, refuseUnless } from '../../../app/shared/refusal.ts';
import { RESTORED_WORKSPACE } from '../../../app/shared/restored-workspace.ts';

/**
 * A part is laid out as magic, salt, vector, encrypted text and, in its last 16 bytes, the tag.
 */
const VECTOR_AT = backupMagic.length + SALT_BYTES;
const TEXT_AT = VECTOR_AT + VECTOR_BYTES;
const TAG_BYTES = 16;

function readPart(file: string): Buffer {
  refuseUnless(existsSync(file), `${basename(file)} is missing.`);
  return readFileSync(file);
}

/**
 * A wrong key and a changed byte end alike: `final()` throws when the tag doesn't match, and the
 * caller gets undefined instead of text that nobody vouched for.
 */
function decrypt(part: Buffer, key: Buffer): Buffer | undefined {
  try {
    const cipher = createDecipheriv('aes-256-gcm', key, part.subarray(VECTOR_AT, TEXT_AT), {
      authTagLength: TAG_BYTES,
    });
    // The magic isn't encrypted, but the tag covers it too, so it can't be altered unnoticed.
    cipher.setAAD(part.subarray(0, backupMagic.length)).setAuthTag(part.subarray(-TAG_BYTES));
    return Buffer.concat([cipher.update(part.subarray(TEXT_AT, -TAG_BYTES)), cipher.final()]);
  } catch {
    return undefined;
  }
}

/** Gives the manifest, and a reader of the other parts that holds each against it. */
function openBackup(manifestFile: string, passphrase: string) {
  const part = readPart(manifestFile);
  // The salt comes from the manifest's part, and the key is kept for the other parts, so the slow
  // derivation runs once.
  const key = pbkdf2Sync(passphrase, part.subarray(backupMagic.length, VECTOR_AT), KEY_ROUNDS, 32, 'sha256');
  const text = decrypt(part, key)?.toString();
  if (!text) throw new Refusal(`The passphrase is wrong, or ${basename(manifestFile)} was changed.`);
  refuseUnless(
    text.startsWith(`{"format":"${BACKUP_FORMAT}"`),
    `${basename(manifestFile)} is not the manifest of a backup.`,
  );
  const manifest: RecoveryBackupManifest = JSON.parse(text);
  const digests = new Map(manifest.files.map(({ file, sha256 }) => [file, sha256]));

  function read(file: string): Buffer {
    // `basename` keeps a listed name from leading out of the backup's folder. Two parts that were
    // swapped would still decrypt, as they share the key; the digest tells them apart. A name that
    // the manifest doesn't list has no digest and is refused.
    const piece = decrypt(readPart(join(dirname(manifestFile), basename(file))), key);
    if (piece && createHash('sha256').update(piece).digest('hex') === digests.get(file)) return piece;
    throw new Refusal(`${file} was changed.`);
  }
  return { manifest, read };
}

/** Writes a data folder from a backup: all of it, or nothing. Gives the number of stored files. */
export function restoreBackup(manifestFile: string, folder: string, passphrase: string): number {
  // The clean-up below deletes whatever the folder holds, which is right only because it was empty
  // here.
  refuseUnless(!existsSync(folder) || readdirSync(folder).length === 0, `${folder} is not empty.`);
  const { manifest, read } = openBackup(manifestFile, passphrase);
  // A trial run: the contents are dropped and read again below, so that the parts needn't be in
  // memory together.
  for (const { file } of manifest.files) read(file);
  const piece = (name: string) => read(partName(manifest.id, name));
  const index: readonly IndexedFile[] = JSON.parse(piece('asset-index').toString());
  const service = resolve(folder, 'service');

  function write(file: string, content: Buffer | string): void {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    writeFileSync(file, content, { mode: 0o600 });
  }
  try {
    write(join(service, 'service.db'), piece('database'));
    write(join(folder, 'configuration.json'), piece('configuration'));
    // The console's first start takes it in.
    write(join(folder, RESTORED_WORKSPACE), piece('browser-workspace'));
    for (const { key, parts } of index) {
      const file = resolve(service, key);
      // `resolve` has worked out any `..` by now: `../x` lands beside `service` and is refused.
      // The separator also rules out a neighbour such as `service-old`.
      refuseUnless(file.startsWith(service + sep), `${key} would lie outside the new folder.`);
      // Starts the file empty, so that a file without parts exists too. The parts then follow in
      // the order of the index.
      write(file, '');
      for (const part of parts) appendFileSync(file, read(part));
    }
  } catch (problem) {
    for (const name of existsSync(folder) ? readdirSync(folder) : []) rmSync(join(folder, name), { recursive: true });
    throw problem;
  }
  return index.length;
}
