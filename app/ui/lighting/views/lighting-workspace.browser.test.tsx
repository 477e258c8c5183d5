import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { drawConsole, openConsole } from '../../testing/draw-console.tsx';
import { lighting } from '../index.ts';
import { SHOW_KEY, storeWith } from '../testing/console.ts';
import { threeCues } from '../testing/rig.ts';
import { otherSections, snapshotsOfLights } from '../testing/snapshots.ts';

const button = (name: string) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByLabelText(name, { exact: true });
const openSection = (name: string) => page.getByRole('tab', { name }).click();

async function drawLighting(storage = storeWith()) {
  await page.viewport(1440, 960);
  drawConsole([lighting], storage);
  await expect.element(button('Blackout')).toBeVisible();
}

test('a light is added, set, recorded and recalled, and its slots show it', async () => {
  await drawLighting(createMemoryStore());
  await openSection('Programmer');
  await button('Quick add channels').click();
  await field('First light starting address').fill('10');
  await button('Add new light').click();
  await field('Lighting engine / Output On when ready').click();
  await field('Manual channel 2').fill('200');
  await field('Fade (seconds)').fill('0');
  await button('Save new scene').click();
  await button('Clear programmer').click();
  await button('New scene').click();

  await openSection('Diagnostics');
  await expect.element(page.getByTitle('Slot 11: 200')).toBeVisible();
  await button('Blackout').click();
  await expect.element(page.getByTitle('Slot 11: 0')).toBeVisible();
});

test('a refused address goes back, and Ctrl+Z takes back one that was accepted', async () => {
  await drawLighting();
  await openSection('Fixtures / Patch');
  await field('Wash address').fill('513');
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByText('Invalid fixture patch')).toBeVisible();
  await expect.element(field('Wash address')).toHaveValue(2);

  await field('Wash address').fill('40');
  await field('Select Wash').click();
  await expect.element(field('Wash address')).toHaveValue(40);
  await userEvent.keyboard('{Control>}z{/Control}');
  await expect.element(field('Wash address')).toHaveValue(2);
});

test('whoever names a new light goes on typing as a snapshot is recalled', async () => {
  await page.viewport(1440, 960);
  const { engines, close } = openConsole([lighting], { storage: storeWith() });
  onTestFinished(close);
  const registry = snapshotsOfLights(engines, otherSections);
  await openSection('Fixtures / Patch');
  const thursday = registry.capture('ruth@church.test', 'Thursday');
  await field('Setup light name').fill('Fo');
  await registry.recall(thursday, 'ruth@church.test');
  await userEvent.keyboard('nt');
  await expect.element(field('Setup light name')).toHaveValue('Font');
});

test('arrows move no light before Enter, and Escape takes them back', async () => {
  await drawLighting();
  await openSection('Fixtures / Patch');
  await field('Pulpit address').click();
  await userEvent.keyboard('{ArrowUp}{ArrowUp}');
  await expect.element(field('Pulpit address')).toHaveValue(3);
  // The wash is in the way.
  await expect.element(page.getByText('Wash overlaps Pulpit')).not.toBeInTheDocument();
  await userEvent.keyboard('{Escape}');
  await expect.element(field('Pulpit address')).toHaveValue(1);
  await userEvent.keyboard('{ArrowUp}{Enter}');
  await expect.element(page.getByText('Wash overlaps Pulpit')).toBeVisible();
});

test('a clip that waits for GO is given the very duration that it shows', async () => {
  const storage = storeWith(threeCues());
  await drawLighting(storage);
  await page.getByText('Edit scenes (3)').click();
  await expect.element(field('Service clip 1 duration')).toHaveValue(10);
  await field('Service clip 1 duration').click();
  await userEvent.keyboard('{Control>}a{/Control}10{Enter}');
  const firstCue = () => JSON.parse(String(storage.get(SHOW_KEY))).cueLists[0].cues[0];
  await expect.poll(firstCue).toMatchObject({ followMs: 10_000 });
});

test('scenes are filed by a folder’s button and by dragging', async () => {
  await drawLighting();
  await openSection('Programmer');
  await field('Select scene Dawn').click();
  await button('Folder from selected scenes').click();
  await field('Scene folder name').fill('Worship');
  await button('Save folder').click();
  await expect.element(button('Sermon')).not.toBeInTheDocument();

  await button('All scenes').click();
  await userEvent.dragAndDrop(button('Sermon'), button('Open scene folder Worship'));
  await expect.element(button('Dawn')).toBeVisible();
  await expect.element(button('Sermon')).toBeVisible();
});
