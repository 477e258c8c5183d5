import { spawnSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { instanceAddress, takeInstance } from './instance.ts';

const first = { args: [], folder: '/home/ada' };
const second = { args: ['Easter.corvellan-project'], folder: '/media/stick' };

function dataFolder(name = ''): string {
  const base = mkdtempSync(join(tmpdir(), 'instance-'));
  onTestFinished(() => rmSync(base, { recursive: true }));
  const folder = join(base, name);
  mkdirSync(folder, { recursive: true });
  return folder;
}

const socketPath = () => instanceAddress(dataFolder());

test.each([
  ['Linux', 'linux', '/home/ada/data', '/home/ada/data/instance'],
  ['macOS', 'darwin', '/Users/ada/data', '/Users/ada/data/instance'],
  ['Windows', 'win32', 'C:\\Data', instanceAddress('c:\\data', 'win32')],
] as const)('programs that work on the same folder of %s meet', (_, platform, folder, address) => {
  expect(instanceAddress(folder, platform)).toBe(address);
});

test('on Windows they meet at a pipe, since there no socket has a file', () => {
  expect(instanceAddress('C:\\Data', 'win32')).toMatch(/^\\\\\.\\pipe\\corvellan-\w{64}$/);
});

test('a second program hands over how it was started', async () => {
  const path = socketPath();
  const heard = vi.fn(() => true);
  expect(await takeInstance(path, first, heard)).toBeDefined();
  expect(await takeInstance(path, second, vi.fn())).toBeUndefined();
  expect(heard).toHaveBeenCalledExactlyOnceWith(second);
});

test('they meet as well in a folder whose path is too long for a socket, and not outside it', async () => {
  const folder = dataFolder('Grace Church, Main Hall '.repeat(6));
  const heard = vi.fn(() => true);
  expect(await takeInstance(instanceAddress(folder), first, heard)).toBeDefined();
  expect(readdirSync(folder)).toEqual(['instance']);
  expect(await takeInstance(instanceAddress(folder), second, vi.fn())).toBeUndefined();
  expect(heard).toHaveBeenCalledExactlyOnceWith(second);
});

test('a start that meets a program on its way out waits, and takes its place', async () => {
  const path = socketPath();
  const refuse = vi.fn(() => false);
  const old = await takeInstance(path, first, refuse);
  const next = takeInstance(path, second, () => true);
  await expect.poll(() => refuse.mock.calls.length).toBeGreaterThan(1);
  old?.release();
  expect(await next).toBeDefined();
});

test('a program that was killed holds nobody up, and of those that follow at once one runs', async () => {
  const path = socketPath();
  const killed = `require('net').createServer().listen(${JSON.stringify(path)}, () => process.kill(process.pid, 'SIGKILL'))`;
  spawnSync(process.execPath, ['-e', killed]);
  const starts = await Promise.all([first, second, second].map((start) => takeInstance(path, start, () => true)));
  expect(starts.filter(Boolean)).toHaveLength(1);
});
