import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { changeLibrary } from '../../../library/operations/change-library.ts';
import { assetNamed } from '../../../library/testing/assets.ts';
import { openWorkspace } from '../../../shell/operations/workspace.ts';
import { drawConsole } from '../../../testing/draw-console.tsx';
import { compositor } from '../../index.ts';
import { openUserUploads } from '../../operations/add-layers.ts';

test('of 500 uploads only those in view are loaded; the last one becomes a layer, and is not deleted unawares', async () => {
  await page.viewport(1440, 960);
  const shell = drawConsole([compositor]);
  const userAssets = Array.from({ length: 500 }, (_, at) => assetNamed(`${at}.${at % 2 ? 'mp4' : 'png'}`));
  shell.run(changeLibrary, { userAssets });
  shell.run(openWorkspace, 'compositor', 'Compositor');
  shell.run(openUserUploads);
  const list = () => document.querySelector('[aria-label="Saved uploads"]');
  const loaded = () => [...(list()?.querySelectorAll('[src]') ?? [])].map((one) => one.getAttribute('src'));
  await expect.poll(loaded).toContain('/uploads/0.png');
  expect(loaded().length).toBeLessThan(12);

  const last = list()?.lastElementChild;
  if (!last) throw new Error('No cards');
  last.scrollIntoView();
  await page.elementLocator(last).getByRole('button', { name: 'Add Layer' }).click();
  await expect.poll(loaded).toContain('/uploads/499.mp4');
  expect(loaded()).not.toContain('/uploads/0.png');
  expect(shell.state.compositor.layers.at(-1)).toMatchObject({ kind: 'video', importedSource: '/uploads/499.mp4' });

  await page.elementLocator(last).getByRole('button', { name: 'Use as Live BG' }).click();
  await page.elementLocator(last).getByRole('button', { name: 'Delete' }).click();
  await expect.element(page.getByText(/The layers that show it will be empty.* Program background/)).toBeVisible();
  await page.getByRole('button', { name: 'Cancel' }).click();
});

test('a film that the browser can’t open says so on its card', async () => {
  await page.viewport(1440, 960);
  const shell = drawConsole([compositor]);
  const film = { ...assetNamed('Old.avi'), url: 'data:video/mp4;base64,UklGRgAAAABBVkkgTElTVA==' };
  shell.run(changeLibrary, { userAssets: [film] });
  shell.run(openWorkspace, 'compositor', 'Compositor');
  shell.run(openUserUploads);
  await expect.element(page.getByText('This film stays dark here')).toBeVisible();
});
