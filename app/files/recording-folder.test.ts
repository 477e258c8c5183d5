import { mkdtemp, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { PlatformWindow } from '../platform/platform.ts';
import { RecordingFolder } from './recording-folder.ts';

let place: string;
let chosen: string | undefined;
beforeEach(async () => {
  place = await mkdtemp(join(tmpdir(), 'recordings-'));
  chosen = place;
});
afterEach(() => rm(place, { recursive: true, force: true }));

function open() {
  const folder = new RecordingFolder({ file: join(place, 'chosen.json'), dialogs: { choose: async () => chosen } });
  return (request: object) => folder.request(request, {} as PlatformWindow);
}

const bytes = (text: string) => new TextEncoder().encode(text);

test('a recording is written in pieces, replaces no other, and the folder is known after the next start', async () => {
  expect(await open()({ op: 'current' })).toBeUndefined();
  await open()({ op: 'choose' });
  await writeFile(join(place, 'Sunday.mp4'), 'last week');
  const ask = open();
  await ask({ op: 'begin', name: 'Sunday.mp4' });
  for (const text of ['to', 'day']) await ask({ op: 'write', name: 'Sunday.mp4', bytes: bytes(text) });
  expect(await readdir(place)).toContain('Sunday.mp4.part');
  await ask({ op: 'end', name: 'Sunday.mp4' });
  expect((await readdir(place)).toSorted()).toEqual(['Sunday (2).mp4', 'Sunday.mp4', 'chosen.json']);
  expect(await readFile(join(place, 'Sunday (2).mp4'), 'utf8')).toBe('today');
});

test('a recording that ends while a long one is still being saved doesn’t get into it', async () => {
  const ask = open();
  await ask({ op: 'choose' });
  const names = ['Sermon.mp4', 'Choir.mp4'];
  for (const name of names) await ask({ op: 'begin', name });
  for (const part of [1, 2])
    for (const name of names) await ask({ op: 'write', name, bytes: bytes(`${name} ${part} `) });
  for (const name of names) {
    await ask({ op: 'end', name });
    expect(await readFile(join(place, name), 'utf8')).toBe(`${name} 1 ${name} 2 `);
  }
});

test('what a full disk has taken of a recording is removed', async () => {
  const ask = open();
  await ask({ op: 'choose' });
  await symlink('/dev/full', join(place, 'Sunday.mp4.part'));
  await ask({ op: 'begin', name: 'Sunday.mp4' });
  await expect(ask({ op: 'write', name: 'Sunday.mp4', bytes: bytes('today') })).rejects.toThrow('ENOSPC');
  expect(await readdir(place)).toEqual(['chosen.json']);
});

test.each(['../out.mp4', '.hidden', '/etc/passwd', 'a\\b.mp4', '', 7])('%j names no recording', async (name) => {
  const ask = open();
  await ask({ op: 'choose' });
  await expect(ask({ op: 'begin', name })).rejects.toThrow('Invalid recording name');
});

test('a folder that is away takes nothing, and says what to do', async () => {
  const ask = open();
  await ask({ op: 'choose' });
  await writeFile(join(place, 'chosen.json'), JSON.stringify({ folder: join(place, 'unplugged') }));
  await expect(ask({ op: 'begin', name: 'Sunday.mp4' })).rejects.toThrow('Choose Folder again');
  expect(await ask({ op: 'current' })).toBeUndefined();
});

test.skipIf(process.platform !== 'linux')('a disk that is full keeps no half of a recording', async () => {
  const ask = open();
  await ask({ op: 'choose' });
  await symlink('/dev/full', join(place, 'Sunday.mp4.part'));
  await ask({ op: 'begin', name: 'Sunday.mp4' });
  await expect(ask({ op: 'write', bytes: bytes('today') })).rejects.toThrow('ENOSPC');
  expect(await readdir(place)).toEqual(['chosen.json']);
});
