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
];

/** Opens the service's database, and makes it at the first start. What was answered as done survives a power cut. */
export function openDatabase(folder: string): Database.Database {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, 'service.db');
  // The log files beside the database take its rights over, so it must be private before it is opened.
  closeSync(openSync(path, 'a', 0o600));
  const database = new Database(path, { timeout: 5000 });
  database.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA foreign_keys = ON;');
  database
    .transaction(() => {
      const { user_version: done } = database.prepare('PRAGMA user_version').get() as { user_version: number };
      for (const step of steps.slice(done)) database.exec(step);
      database.exec(`PRAGMA user_version = ${steps.length}`);
    })
    .immediate();
  return database;
}
