import { type DBSchema, type IDBPDatabase, openDB } from 'idb';

interface Schema extends DBSchema {
  handles: { key: string; value: FileSystemDirectoryHandle };
}

const NAME = 'corvellan-halvane-recording-folder';
const FOLDER = 'recording-directory';

/** The browser may keep a folder, and ask about it again. Not every browser can. */
type Permission = (options: { readonly mode: 'readwrite' }) => Promise<PermissionState>;
type FolderWithPermission = FileSystemDirectoryHandle & {
  readonly queryPermission?: Permission;
  readonly requestPermission?: Permission;
};

export async function openRecordingFolderDb(): Promise<IDBPDatabase<Schema> | undefined> {
  try {
    return await openDB<Schema>(NAME, 1, { upgrade: (fresh) => void fresh.createObjectStore('handles') });
  } catch {
    return undefined;
  }
}

/** Whether the folder will be known after the next start. */
export async function saveRecordingFolderHandle(folder: FileSystemDirectoryHandle): Promise<boolean> {
  const database = await openRecordingFolderDb();
  try {
    await database?.put('handles', folder, FOLDER);
    return database !== undefined;
  } catch {
    return false;
  } finally {
    database?.close();
  }
}

export async function loadRecordingFolderHandle(): Promise<FileSystemDirectoryHandle | undefined> {
  const database = await openRecordingFolderDb();
  try {
    return await database?.get('handles', FOLDER);
  } catch {
    return undefined;
  } finally {
    database?.close();
  }
}

/** Asks the person where it must. */
export async function ensureWritePermission(folder: FolderWithPermission): Promise<boolean> {
  const mode = 'readwrite';
  if ((await folder.queryPermission?.({ mode })) === 'granted') return true;
  return (await folder.requestPermission?.({ mode })) === 'granted';
}

/** Whether the file was written. Without permission nothing is. */
export async function writeFileToFolder(folder: FileSystemDirectoryHandle, name: string, data: Blob): Promise<boolean> {
  if (!(await ensureWritePermission(folder))) return false;
  const file = await folder.getFileHandle(name, { create: true });
  const writable = await file.createWritable();
  await writable.write(data);
  await writable.close();
  return true;
}
