/*
 * Runs the updater against a local service that publishes a release feed and an installer.
 * `openUpdates` prepares both, makes the first check and returns `ask`, through which the tests
 * send `check`, `download`, `install` and `status`. The program's functions and the start of the
 * installer write to one shared list, `done`, so a test can see which steps were taken and in what
 * order. The failure cases look at that list, at the download folder or at the reported state.
 */
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openService } from '../../helpers/service/testing/service.ts';
import { desktopDownloads } from '../shared/desktop-downloads.ts';
import { AppUpdates, type StartAlone } from './app-updates.ts';
import { makeTinyDisk, mishaps, publish, sha256Of, wayTo } from './testing/download-service.ts';
import { type RunningProgram, updateRequests } from './update-requests.ts';

/**
 * One mebibyte filled with `MZ`, the two letters with which a Windows program begins.
 */
const installer = Buffer.alloc(2 ** 20, 'MZ');

/** Version 1.0.0 runs, and the service offers 1.1.0. */
async function openUpdates({ platform = 'win32' as NodeJS.Platform, feed = {}, bytes = installer } = {}) {
  const service = await openService();
  // `feed` is spread last, so a test can spoil one field while the others still match the
  // published bytes.
  const release = {
    version: '1.1.0',
    url: desktopDownloads.windows.url,
    size: bytes.length,
    sha256: sha256Of(bytes),
    ...feed,
  };
  const feedFolder = platform === 'darwin' ? 'mac-desktop' : 'desktop';
  publish(join(service.data, 'releases/downloads', feedFolder, 'latest.json'), JSON.stringify(release));
  publish(join(service.data, 'releases', desktopDownloads.windows.url), bytes);

  // PowerShell takes the curly apostrophe for a quote and brackets for a wildcard, so this folder
  // name shows up careless quoting of paths.
  const [folder, way] = [join(service.folder, 'O’Neill [booth]'), wayTo(service.port())];
  const done: string[] = [];
  const start = vi.fn<StartAlone>(async () => void done.push('installer'));
  const program: RunningProgram = {
    isSelfCheck: false,
    entry: 'keeper.js',
    hasOutputs: () => false,
    prepareForUpdate: async () => true,
    finishRecording: async () => void done.push('recording finished'),
    quit: () => done.push('quit'),
  };
  const updates = new AppUpdates({ version: '1.0.0', folder, service: way.service, platform, start });
  const answer = updateRequests(updates, program);
  const ask = (op: string) => answer({ op });
  // The check is already done when a test gets its tools, so it can download at once.
  const checked = await ask('check');
  return {
    ask,
    checked,
    data: service.data,
    way,
    folder,
    file: join(folder, 'Corvellan-1.1.0.exe'),
    start,
    program,
    done,
  };
}

test('a newer version is found, fetched and handed over to', async () => {
  const { ask, checked, file, start, done } = await openUpdates();
  expect(checked).toMatchObject({ phase: 'idle', available: true, latest: '1.1.0', automatic: true });
  // Not awaited yet, so that the second request arrives while the first is still running.
  const downloading = ask('download');
  await expect(ask('download')).rejects.toThrow('An update is already in progress');
  expect(await downloading).toMatchObject({ phase: 'ready', progress: 100 });
  expect(readFileSync(file).equals(installer)).toBe(true);

  const installing = ask('install');
  await expect(ask('install')).rejects.toThrow('An update is already being prepared');
  // A check during the preparation leaves the phase as it is and does not start over.
  expect(await ask('check')).toMatchObject({ phase: 'ready' });
  expect(await installing).toMatchObject({ phase: 'installing' });
  // The recording is finished before the installer starts, and the program quits only once that
  // start has succeeded.
  expect(done).toEqual(['recording finished', 'installer', 'quit']);
  const [, args = [], env] = start.mock.lastCall ?? [];
  // The last argument is a script as base64 of UTF-16 text, the form PowerShell takes for an
  // encoded command. The folder's name must not be in it; the path travels in the environment,
  // where it needs no quoting.
  expect(Buffer.from(args.at(-1) ?? '', 'base64').toString('utf16le')).not.toContain('Neill');
  expect(env).toMatchObject({
    CORVELLAN_UPDATE_INSTALLER: file,
    CORVELLAN_UPDATE_PID: String(process.ppid),
    CORVELLAN_UPDATE_ENTRY: 'keeper.js',
  });
});

// Each row spoils one field: another path, a size one byte short of the file, a version that
// climbs out of its folder, a hash of three characters, and 20,000 characters of notes.
test.each([
  { url: '/downloads/other.exe' },
  { size: 2 ** 20 - 1 },
  { version: '../1.1.0' },
  { sha256: 'abc' },
  { notes: 'long'.repeat(5000) },
])('a bad feed offers nothing %#', async (feed) => {
  const { ask, checked } = await openUpdates({ feed });
  expect(checked).toMatchObject({ available: false, message: 'Update check failed. Try again when you are online.' });
  await expect(ask('download')).rejects.toThrow('Check for a newer version first');
});

test('a Mac hears of the version and where it is, and installs nothing by itself', async () => {
  const { url } = desktopDownloads.mac;
  const { ask, checked } = await openUpdates({ platform: 'darwin', feed: { url } });
  expect(checked).toMatchObject({ available: true, automatic: false, link: url });
  await expect(ask('download')).rejects.toThrow('Use the Mac installer download');
});

test('a system without an installer isn’t offered another one’s', async () => {
  const { checked } = await openUpdates({ platform: 'linux' });
  expect(checked).toMatchObject({ phase: 'idle', available: false, message: expect.stringContaining('source folder') });
});

test('where nothing was published, nobody is told to go online', async () => {
  const { ask, data } = await openUpdates();
  // With the folder gone there is no feed to read, which has to be told apart from a check that
  // failed.
  rmSync(join(data, 'releases'), { recursive: true });
  expect(await ask('check')).toMatchObject({
    phase: 'idle',
    message: 'No update has been published on this computer.',
  });
});

test.each(Object.entries(mishaps))('a download that %s leaves no file', async (_, mishap) => {
  const { ask, way, folder } = await openUpdates();
  // Set after the first check has succeeded, so the mishap strikes the download.
  way.mishap = mishap;
  expect(await ask('download')).toMatchObject({ message: 'Update download could not be verified. Please try again.' });
  expect(readdirSync(folder)).toEqual([]);
  await expect(ask('install')).rejects.toThrow('Download the update first');
});

test('a file that is no program is not kept', async () => {
  // Size and hash are computed from these very bytes and agree with them, so only the content
  // itself can be the reason for the refusal.
  const { ask, folder } = await openUpdates({ bytes: Buffer.alloc(2 ** 20) });
  expect(await ask('download')).toMatchObject({ phase: 'error' });
  expect(readdirSync(folder)).toEqual([]);
});

test('a full disk is called so, and gets its room back', async ({ skip }) => {
  const { ask, folder } = await openUpdates();
  // Skipped where such a small disk can't be made.
  skip(!makeTinyDisk(folder));
  expect(await ask('download')).toMatchObject({ message: 'The disk is full. Make room on it and try again.' });
  expect(readdirSync(folder)).toEqual([]);
});

// In the second row the outputs are closed at the first question and open at the next, so one look
// at the start is not enough. The empty list shows that the refusal comes before the recording is
// touched.
test.each([
  [{ hasOutputs: () => true }, 'Close your Program output windows before updating.'],
  [{ hasOutputs: vi.fn(() => true).mockReturnValueOnce(false) }, 'Close your Program output windows before updating.'],
  [{ prepareForUpdate: async () => false }, 'Save your work and stop streaming'],
])('a service in progress is not disturbed %#', async (state, sentence) => {
  const { ask, program, done } = await openUpdates();
  await ask('download');
  Object.assign(program, state);
  await expect(ask('install')).rejects.toThrow(sentence);
  expect(done).toEqual([]);
});

test('a take that is begun while an update waits for the last recording goes on', async () => {
  const { ask, program, done } = await openUpdates();
  await ask('download');
  // Agrees once and then refuses, so the program must be asked again after the recording has been
  // finished. By then that step is done, but neither the installer nor `quit` follows.
  Object.assign(program, { prepareForUpdate: vi.fn(async () => false).mockResolvedValueOnce(true) });
  await expect(ask('install')).rejects.toThrow('Save your work and stop streaming');
  expect(done).toEqual(['recording finished']);
});

test('an installer that was changed closes nothing, and can be fetched again', async () => {
  const { ask, file, done } = await openUpdates();
  await ask('download');
  // One byte differs and the length stays the same, so comparing sizes would not notice the
  // change.
  writeFileSync(file, installer.with(9000, 0));
  await expect(ask('install')).rejects.toThrow('Update file changed. Download it again.');
  expect([done, (await ask('status')).phase]).toEqual([[], 'error']);
  // The error is no dead end: a new download replaces the changed file, and the installation goes
  // through.
  await ask('download');
  expect(await ask('install')).toMatchObject({ phase: 'installing' });
});

test('when the installer does not start, the program goes on', async () => {
  const { ask, start, done } = await openUpdates();
  await ask('download');
  start.mockRejectedValueOnce(new Error('ENOENT'));
  await expect(ask('install')).rejects.toThrow();
  // The recording is already finished when the start fails, but `quit` is missing from the list.
  expect(done).toEqual(['recording finished']);
});
