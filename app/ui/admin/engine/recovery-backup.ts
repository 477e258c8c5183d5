import {
  BACKUP_FORMAT,
  backupMagic,
  type IndexedFile,
  KEY_ROUNDS,
  partName,
  type RecoveryBackupManifest,
  SALT_BYTES,
  SLICE_BYTES,
  type StoredFile,
  VECTOR_BYTES,
} from '../../../shared/recovery-backup.ts';
import { messageOf, Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { backedUpWorkspace } from '../../../shared/restored-workspace.ts';
import { sha256Hex } from '../../shell/engine/bytes.ts';
import type { EngineMaker } from '../../shell/engines.ts';
import type { Services } from '../../shell/services.ts';
import { Signal } from '../../shell/signal.ts';
import { Status } from '../../shell/status.ts';
import { askAdministration } from './ask-administration.ts';

type Bytes = Uint8Array<ArrayBuffer>;
type Say = (sentence: string) => void;
type Chooser = Window & { showDirectoryPicker?(options: { mode: 'readwrite' }): Promise<FileSystemDirectoryHandle> };

export type BackupForm = { readonly password: string; readonly passphrase: string; readonly confirmation: string };

const LAST_BACKUP_KEY = 'corvellan-recovery-last-backup';
const emptyForm: BackupForm = { password: '', passphrase: '', confirmation: '' };

/** Also in the manifest, for whoever reads it one day. */
export const limits = [
  'Server export is not an atomic snapshot across database and files. Back up while writes are quiet.',
  'Not included: source code, domain ownership, browser cookies, the browser’s databases (snapshots, song audio, recordings), local media bytes, the routes of the lights, operating-system permissions and provider account access. The saved workspace is that of the browser which made this backup: one made in a plain browser lacks the desktop program’s playlists. Keep project files too.',
];

async function deriveBackupKey(passphrase: string, salt: Bytes): Promise<CryptoKey> {
  const words = await crypto.subtle.importKey('raw', new TextEncoder().encode(passphrase), 'PBKDF2', false, [
    'deriveKey',
  ]);
  const stretching = { name: 'PBKDF2', hash: 'SHA-256', salt, iterations: KEY_ROUNDS };
  return crypto.subtle.deriveKey(stretching, words, { name: 'AES-GCM', length: 256 }, false, ['encrypt']);
}

async function encryptBackupPart(plaintext: Bytes, key: CryptoKey, salt: Bytes): Promise<Blob> {
  const iv = crypto.getRandomValues(new Uint8Array(VECTOR_BYTES));
  return new Blob([
    backupMagic,
    salt,
    iv,
    await crypto.subtle.encrypt({ name: 'AES-GCM', iv, additionalData: backupMagic }, key, plaintext),
  ]);
}

const asJson = (value: unknown): Bytes => new TextEncoder().encode(JSON.stringify(value));

/** Where the parts go. */
type Folder = { readonly name: string; save(file: string, part: Blob): Promise<void> };

/** In the desktop program by the host's dialog: the browser's puts a second question beneath it, which its Enter denies. */
async function chooseFolder({ bridge, fetch }: Services, page: Chooser): Promise<Folder> {
  if (bridge) {
    const chosen = await bridge.backupFolder({ op: 'choose' });
    if (!chosen) throw new Refusal('No folder was chosen.');
    return {
      name: chosen.name,
      async save(name, part) {
        const { address } = await bridge.backupFolder({ op: 'expect', name, size: part.size });
        const { ok } = await fetch(address, { method: 'PUT', body: part });
        refuseUnless(ok, `${name} could not be written.`);
      },
    };
  }
  const folder = await page.showDirectoryPicker?.({ mode: 'readwrite' });
  if (!folder) throw new Refusal('Backup failed.');
  return {
    name: folder.name,
    async save(name, part) {
      const writer = await (await folder.getFileHandle(name, { create: true })).createWritable();
      await writer.write(part);
      await writer.close();
    },
  };
}

function refusalOf({ password, passphrase, confirmation }: BackupForm, canChoose: boolean): string | undefined {
  if (!canChoose) return 'Open this admin page in desktop Chrome or Edge to choose a backup folder.';
  if (!password) return 'Enter your administrator login password in the first field.';
  if (passphrase.length < 16) return 'The backup passphrase must have at least 16 characters.';
  if (confirmation !== passphrase) return 'Enter exactly the same backup passphrase in both passphrase fields.';
  return undefined;
}

/** Writes the whole service into a folder, encrypted. Only one slice of a file is in memory at a time. */
export class RecoveryBackup {
  readonly form = new Signal(emptyForm);
  readonly status = new Status();
  readonly lastBackup: Signal<string>;
  readonly #services: Services;
  #isClosed = false;

  constructor(services: Services) {
    this.#services = services;
    this.lastBackup = new Signal(String(services.storage.get(LAST_BACKUP_KEY) ?? ''));
  }

  async saveRecoveryBackup(page: Chooser = window): Promise<void> {
    if (this.status.get().isBusy) return;
    const form = this.form.get();
    const refusal = refusalOf(form, Boolean(this.#services.bridge ?? page.showDirectoryPicker));
    if (refusal) return this.status.fail(`NOT SAVED: ${refusal}`);
    await this.status.attempt((say) => this.#save(form, page, say), 'Backup failed.');
    // Also after a failure: no password lies about in a page.
    this.form.set(emptyForm);
  }

  close(): void {
    this.#isClosed = true;
  }

  async #save(form: BackupForm, page: Chooser, say: Say): Promise<string> {
    let folder: Folder | undefined;
    try {
      say('Choose the folder where the encrypted backup will be saved.');
      folder = await chooseFolder(this.#services, page);
      const { id, finished, count } = await this.#write(folder, form, say);
      this.lastBackup.set(`${finished} | ${folder.name} | ${id}`);
      // The backup is whole, whether or not this computer has room to remember it.
      await this.#services.storage.set(LAST_BACKUP_KEY, this.lastBackup.get()).catch(() => {});
      return `BACKUP SAVED SUCCESSFULLY in ${folder.name}. ${count} stored files. Backup ID: ${id}. Keep every .qvbackup file and your passphrase separately.`;
    } catch (problem) {
      throw new Refusal(
        `NOT SAVED: ${messageOf(problem, 'Backup failed.')} No complete backup was confirmed${folder ? ` in ${folder.name}` : ''}.`,
      );
    }
  }

  async #write(folder: Folder, { password, passphrase }: BackupForm, say: Say) {
    const id = crypto.randomUUID();
    const salt = crypto.getRandomValues(new Uint8Array(SALT_BYTES));
    const key = await deriveBackupKey(passphrase, salt);
    const files: RecoveryBackupManifest['files'][number][] = [];
    const ask = (action: string, more = {}) => {
      refuseUnless(!this.#isClosed, 'The administrator has signed out.');
      return askAdministration(this.#services.fetch, 'recovery', 'Backup request failed.', {
        body: { action, password, ...more },
      });
    };
    const bytesOf = async (action: string, more = {}) => new Uint8Array(await (await ask(action, more)).arrayBuffer());
    async function write(piece: string, plaintext: Bytes): Promise<string> {
      const file = partName(id, piece);
      await folder.save(file, await encryptBackupPart(plaintext, key, salt));
      files.push({ file, bytes: plaintext.length, sha256: await sha256Hex(plaintext) });
      return file;
    }

    say('Backing up database and configuration...');
    for (const piece of ['database', 'configuration']) await write(piece, await bytesOf(piece));
    await write('browser-workspace', asJson(backedUpWorkspace(origin, this.#workspaceValues())));

    const index: IndexedFile[] = [];
    let cursor: string | undefined;
    do {
      const page: { objects: readonly StoredFile[]; cursor?: string } = await (await ask('assets', { cursor })).json();
      for (const stored of page.objects) {
        const parts: string[] = [];
        for (let offset = 0; offset < stored.size; offset += SLICE_BYTES) {
          say(`Backing up stored file ${index.length + 1}: ${Math.round((100 * offset) / stored.size)}%`);
          const slice = await bytesOf('asset-part', { key: stored.key, offset, etag: stored.etag });
          refuseUnless(
            slice.length === Math.min(SLICE_BYTES, stored.size - offset),
            'Stored file size changed. Restart the backup.',
          );
          parts.push(await write(`asset-${index.length}-part-${parts.length}`, slice));
        }
        index.push({ ...stored, parts });
      }
      cursor = page.cursor;
    } while (cursor);
    await write('asset-index', asJson(index));

    const finished = new Date().toISOString();
    const manifest: RecoveryBackupManifest = {
      format: BACKUP_FORMAT,
      complete: true,
      id,
      finished,
      origin,
      files,
      limits,
    };
    await write('manifest', asJson(manifest));
    return { id, finished, count: index.length };
  }

  #workspaceValues(): ReadonlyMap<string, unknown> {
    const { storage } = this.#services;
    // Screen layouts lie under the prefix with a dot.
    const keys = storage.keys().filter((key) => /^corvellan[-.]/.test(key) && !/session|last-backup/.test(key));
    return new Map(keys.map((key) => [key, storage.get(key)]));
  }
}

export const recoveryBackup: EngineMaker<RecoveryBackup> = (_, services) => new RecoveryBackup(services);
