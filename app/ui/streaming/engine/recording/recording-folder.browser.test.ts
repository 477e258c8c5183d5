import { expect, test } from 'vitest';
import {
  ensureWritePermission,
  loadRecordingFolderHandle,
  saveRecordingFolderHandle,
  writeFileToFolder,
} from './recording-folder.ts';

test('a folder chosen once takes recordings after the next start', async () => {
  const root = await navigator.storage.getDirectory();
  const chosen = await root.getDirectoryHandle('Recordings', { create: true });
  expect(await saveRecordingFolderHandle(chosen)).toBe(true);
  const folder = await loadRecordingFolderHandle();
  if (!folder) throw new Error('The folder is forgotten');

  await writeFileToFolder(folder, 'Easter.webm', new Blob(['sound and picture']));
  const file = await (await chosen.getFileHandle('Easter.webm')).getFile();
  expect(await file.text()).toBe('sound and picture');

  const refused = Object.create(folder, {
    queryPermission: { value: async () => 'prompt' },
    requestPermission: { value: async () => 'denied' },
  });
  expect(await ensureWritePermission(refused)).toBe(false);
});
