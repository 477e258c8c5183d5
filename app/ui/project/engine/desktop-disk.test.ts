import { expect, test } from 'vitest';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { DesktopDisk } from './desktop-disk.ts';

const easter = { token: 'place-1', fileName: 'Easter.corvellan-project' };

test.each([
  ['where it was', easter, false, 'Project saved to Easter.corvellan-project'],
  [
    'elsewhere, since its file was gone',
    { token: 'place-2', fileName: 'May' },
    false,
    'Project saved to your chosen file',
  ],
  ['under another name', { token: 'place-2', fileName: 'May' }, true, 'Project saved to a new file'],
])('tells of a project that was saved %s', async (_, saved, saveAs, said) => {
  const disk = new DesktopDisk({ projectFiles: async () => saved } as unknown as DesktopBridge);
  const project = { file: new Blob(['{}']), name: 'Easter', saveAs, place: easter };
  expect(await disk.save(project)).toEqual({ place: saved, said });
});
