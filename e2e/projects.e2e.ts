import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { desktopForTests } from './fixture.ts';

const desktop = await desktopForTests();
const path = join(desktop.folder, 'Easter.corvellan-project');

test('a project is saved, opened from the file manager, and saved back to its file, also after a crash of the host and next week', async () => {
  const { console } = desktop;
  await desktop.choose('Prayer Night');
  await desktop.pressKeys('ctrl+s');
  await console.fill('File name', join(desktop.folder, 'Easter'));
  await desktop.photograph('save-dialog');
  await console.key('Enter');
  await console.reads('Project saved to your chosen file');

  await desktop.choose('Welcome Loop');
  desktop.launch(path);
  await console.reads('Save the current project before continuing?');
  await desktop.photograph('confirm-switch');
  await console.press('Don’t Save');
  await console.reads('Sunday Service opened');

  const before = readFileSync(path, 'utf8');
  desktop.kill('host');
  await expect.poll(() => console.evaluate('corvellanDesktop.status()')).toHaveProperty('encoder');
  await desktop.choose('Psalm 23:1-3');
  await desktop.file('Save Project');
  await console.reads('Project saved to Easter.corvellan-project');
  expect(readFileSync(path, 'utf8')).not.toBe(before);
  expect(JSON.parse(readFileSync(path, 'utf8'))).toMatchObject({
    id: JSON.parse(before).id,
    workspace: { sections: { workspace: { core: { selectedCueId: 'bible-1' } } } },
  });
  await desktop.photograph('projects');

  await desktop.quit();
  await desktop.start();
  await desktop.choose('Welcome Loop');
  const lastWeek = readFileSync(path, 'utf8');
  await desktop.pressKeys('ctrl+s');
  await desktop.console.reads('Project saved to Easter.corvellan-project');
  expect(readFileSync(path, 'utf8')).not.toBe(lastWeek);
});
