import { once } from 'node:events';
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { Desktop } from './desktop.ts';

let desktop: Desktop;

beforeAll(async () => {
  desktop = await Desktop.open(mkdtempSync(join(tmpdir(), 'first-road-')));
  await desktop.start();
});

afterEach(async ({ task }) => {
  if (task.result?.state === 'fail') await desktop.photograph(`failed ${task.name.replaceAll(/\W+/g, ' ')}`);
});

afterAll(() => desktop.close());

test('a newcomer creates an account, takes a song, and its words fill the projector', async () => {
  await desktop.createAccount();
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  await desktop.sendProgram();
  await desktop.projector.reads('Perfect submission, perfect delight,');
  await expect.poll(() => desktop.disturbances(), { timeout: 3000 }).toBe(0);
  await desktop.photograph('first-road');
});

test('the projector moves on while the console is busy', async () => {
  const longestGap = desktop.projector.evaluate<number>(`new Promise((resolve) => {
    let longest = 0;
    const started = performance.now();
    const look = (last) => requestAnimationFrame((now) => {
      longest = Math.max(longest, now - last);
      if (now - started < 2500) look(now);
      else resolve(longest);
    });
    look(started);
  })`);
  await desktop.console.evaluate('for (const end = performance.now() + 1500; performance.now() < end; );');
  expect(await longestGap).toBeLessThan(300);
});

test('the host dies: the words stay, and the console works again', async () => {
  desktop.kill('host');
  expect(await desktop.disturbances()).toBe(0);
  await desktop.choose('Psalm 23:1-3');
  await desktop.take();
  await desktop.projector.reads('Yahweh is my shepherd');
  await expect.poll(() => desktop.console.evaluate('corvellanDesktop.status()')).toHaveProperty('encoder');
});

test('a closed console works on, and a second start shows it again', async () => {
  await desktop.closeConsole();
  await expect.poll(() => desktop.showsConsole()).toBe(false);
  const second = desktop.launch();
  expect(await once(second, 'exit')).toEqual([0, null]);
  await expect.poll(() => desktop.showsConsole()).toBe(true);
});

test('Ctrl+C ends the program and all that it started', async () => {
  expect(await desktop.quit()).toBe(0);
  await expect.poll(() => desktop.processes()).toEqual([]);
});

test('the browser dies: after the next start everything is back', async () => {
  await desktop.start();
  await desktop.choose('Prayer Night');
  await desktop.take();
  await desktop.sendProgram();
  await desktop.projector.reads('Prayer');
  desktop.kill('browser');
  expect(await desktop.ended()).toBe(1);

  await desktop.start();
  await desktop.sendProgram();
  await desktop.projector.reads('Prayer');
});
