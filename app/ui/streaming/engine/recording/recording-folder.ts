import { type DBSchema, type IDBPDatabase, openDB } from 'idb';

interface Schema extends DBSchema {
  handles: { key: string; value: FileSystemDirectoryHandle };
}

const NAME = 'corvellan-halvane-recording-folder';
const FOLDER = 'recording-directory';

const writing = { mode: 'readwrite' } as const;

/** The browser may keep a folder, and ask about it again. Not every browser can. */
type Permission = (options: typeof writing) => Promise<PermissionState>;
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

type Chooser = Window & { showDirectoryPicker?(options: typeof writing): Promise<FileSystemDirectoryHandle> };

/** Nothing in a browser that can't. Fails when the person cancels. */
export const chooseFolder = async (page: Chooser = window) => page.showDirectoryPicker?.(writing);

export async function hasWritePermission(folder: FolderWithPermission): Promise<boolean> {
  return (await folder.queryPermission?.(writing)) === 'granted';
}

/** Asks the person where it must. */
export async function ensureWritePermission(folder: FolderWithPermission): Promise<boolean> {
  return (await hasWritePermission(folder)) || (await folder.requestPermission?.(writing)) === 'granted';
}

export async function writeFileToFolder(folder: FileSystemDirectoryHandle, name: string, data: Blob): Promise<void> {
  const file = await folder.getFileHandle(name, { create: true });
  const writable = await file.createWritable();
  await writable.write(data);
  await writable.close();
}
