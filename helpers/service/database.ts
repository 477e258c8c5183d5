import { closeSync, mkdirSync, openSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'libsql';

/** What each release added, in order. A database remembers how many of them it has had; none is ever edited. */
const steps = [
  `CREATE TABLE accounts (
     id TEXT PRIMARY KEY, email TEXT NOT NULL UNIQUE, name TEXT NOT NULL, password TEXT NOT NULL, created_at TEXT NOT NULL
   ) STRICT;
   CREATE TABLE sessions (
     hash TEXT PRIMARY KEY, account TEXT NOT NULL, device TEXT NOT NULL, expires_at INTEGER NOT NULL
   ) STRICT;
   CREATE TABLE setup_links (
     hash TEXT PRIMARY KEY, account TEXT NOT NULL REFERENCES accounts(id), expires_at INTEGER NOT NULL
   ) STRICT;`,
  `CREATE TABLE remote_sessions (
     id TEXT PRIMARY KEY, account TEXT NOT NULL, host_hash TEXT NOT NULL, join_hash TEXT NOT NULL, join_expires_at INTEGER NOT NULL
   ) STRICT;
   CREATE TABLE remote_devices (
     id TEXT PRIMARY KEY, session TEXT NOT NULL REFERENCES remote_sessions(id) ON DELETE CASCADE,
     name TEXT NOT NULL, hash TEXT NOT NULL, scopes TEXT NOT NULL
   ) STRICT;`,
  `CREATE TABLE platform_connections (
     account TEXT NOT NULL, platform TEXT NOT NULL, name TEXT NOT NULL, PRIMARY KEY (account, platform)
   ) STRICT;`,
  `CREATE TABLE uploads (
     key TEXT PRIMARY KEY, account TEXT NOT NULL, name TEXT NOT NULL, size INTEGER NOT NULL, uploaded_at TEXT NOT NULL
   ) STRICT;`,
  `ALTER TABLE platform_connections ADD COLUMN sealed TEXT NOT NULL DEFAULT '';`,
  `CREATE TABLE fixture_submissions (
     sha256 TEXT PRIMARY KEY, account TEXT NOT NULL, worksheet TEXT NOT NULL, status TEXT NOT NULL, note TEXT NOT NULL
   ) STRICT;`,
  `ALTER TABLE accounts ADD COLUMN setup_requested_at TEXT NOT NULL DEFAULT '';
   CREATE TABLE setup_notes (account TEXT NOT NULL, issued_at TEXT NOT NULL, note TEXT NOT NULL) STRICT;
   CREATE TABLE counts (
     day TEXT NOT NULL, kind TEXT NOT NULL, name TEXT NOT NULL, count INTEGER NOT NULL, PRIMARY KEY (day, kind, name)
   ) STRICT;
   CREATE TABLE count_receipts (day TEXT NOT NULL, digest TEXT NOT NULL, PRIMARY KEY (day, digest)) STRICT;
   CREATE TABLE shared_listings (
     number INTEGER PRIMARY KEY AUTOINCREMENT, kind TEXT NOT NULL, pack INTEGER, item TEXT NOT NULL
   ) STRICT;
   CREATE TABLE shared_packs (number INTEGER PRIMARY KEY, version INTEGER NOT NULL) STRICT;`,
  `ALTER TABLE remote_devices ADD COLUMN address TEXT NOT NULL DEFAULT '';`,
];

/** Opens the service's database, and makes it at the first start. What was answered as done survives a power cut. */
export function openDatabase(folder: string): Database.Database {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, 'service.db');
  // The journal beside the database takes its rights over, so it must be private before it is opened.
  closeSync(openSync(path, 'a', 0o600));
  const database = new Database(path, { timeout: 5000 });
  // Without a write-ahead log, reading needs no room: a full disk must not keep signed-in people out.
  database.exec('PRAGMA journal_mode = DELETE; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON;');
  database
    .transaction(() => {
      const { user_version: done } = database.prepare('PRAGMA user_version').get() as { user_version: number };
      // An older release may open this too.
      if (done >= steps.length) return;
      for (const step of steps.slice(done)) database.exec(step);
      database.exec(`PRAGMA user_version = ${steps.length}`);
    })
    .immediate();
  return database;
}
