// A backup is a folder of parts. Each is the magic, the backup's salt, a vector of its own, and then one piece under
// AES-256-GCM with its tag. The page writes them and `npm run restore` reads them.

export const backupMagic = Uint8Array.from('CRVLBAK1', (letter) => letter.charCodeAt(0));
export const SALT_BYTES = 16;
export const VECTOR_BYTES = 12;
/** Of PBKDF2 with SHA-256. */
export const KEY_ROUNDS = 310_000;
/** Stored files travel in slices of this size. */
export const SLICE_BYTES = 2 * 2 ** 20;
export const BACKUP_FORMAT = 'corvellan-recovery-v1';

export const partName = (id: string, piece: string): string => `${id}-${piece}.qvbackup`;

/** `key`: its path in the service's folder, with forward slashes. */
export type StoredFile = { readonly key: string; readonly size: number; readonly etag: string };

export type IndexedFile = StoredFile & { readonly parts: readonly string[] };

export type RecoveryBackupManifest = {
  readonly format: typeof BACKUP_FORMAT;
  readonly complete: true;
  readonly id: string;
  readonly finished: string;
  readonly origin: string;
  /** Every other part, with the length and digest of its piece. */
  readonly files: readonly { readonly file: string; readonly bytes: number; readonly sha256: string }[];
  readonly limits: readonly string[];
};

export type RecoveryOverview = {
  readonly database: string;
  readonly mediaStorage: string;
  readonly origin: string;
  readonly configuration: readonly { readonly name: string; readonly configured: boolean }[];
  readonly warnings: readonly string[];
};
