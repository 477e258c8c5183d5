import { expect, onTestFinished, test, vi } from 'vitest';
import { openTestShell } from '../../../testing/shell.ts';
import { updateStreamingSettings } from '../../operations/change-streaming.ts';
import { captureProgramStream } from '../picture/program-capture.ts';
import { StreamPixelSurface } from '../picture/stream-pixel-surface.ts';
import { LocalRecorder } from './local-recorder.ts';
import { RecordingShelf } from './recording-shelf.ts';
import { StoredRecording } from './stored-recording.ts';

function open() {
  const { shell } = openTestShell();
  shell.run(updateStreamingSettings, { fps: 5, recordingFormat: 'webm' });
  const surface = new StreamPixelSurface(shell);
  const shelf = new RecordingShelf(shell, async (recorded) => recorded);
  const streamProgramFeed = vi.fn(async () => captureProgramStream(surface, 5, undefined));
  const recorder = new LocalRecorder(shell, { streamProgramFeed }, shelf);
  const stored = () => StoredRecording.allOf(shell.account.id);
  onTestFinished(async () => {
    await recorder.finish();
    surface.close();
    for (const recording of await stored()) await recording.forget();
    await new Promise((resolve) => {
      indexedDB.deleteDatabase('corvellan-halvane-recording-folder').onsuccess = resolve;
    });
  });
  async function record(): Promise<void> {
    const before = (await stored()).length;
    await recorder.startLocalRecording();
    await expect.poll(async () => (await (await stored())[before]?.file())?.size ?? 0).toBeGreaterThan(5000);
  }
  return { shelf, recorder, record, stored, streamProgramFeed, streaming: () => shell.state.streaming };
}

/** What the page hands to the browser's downloads. */
function catchDownloads(): readonly { readonly name: string; readonly address: string }[] {
  const caught: { name: string; address: string }[] = [];
  const click = vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    caught.push({ name: this.download, address: this.href });
  });
  onTestFinished(() => click.mockRestore());
  return caught;
}

function widthOf(address = ''): Promise<number> {
  const video = Object.assign(document.createElement('video'), { src: address });
  return new Promise((resolve, reject) => {
    video.onloadeddata = () => resolve(video.videoWidth);
    video.onerror = reject;
  });
}

test('two presses make one recording, which a sign-out finishes into the chosen folder', async () => {
  const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('Sundays', { create: true });
  vi.stubGlobal('showDirectoryPicker', async () => folder);
  onTestFinished(() => void vi.unstubAllGlobals());
  const { shelf, recorder, record, stored, streamProgramFeed, streaming } = open();
  await shelf.opened;
  await shelf.chooseRecordingFolder();
  await Promise.all([record(), recorder.startLocalRecording()]);
  expect(streamProgramFeed).toHaveBeenCalledOnce();
  recorder.close();
  await expect.poll(() => streaming().recordingStatus).toMatch(/^Recording saved to Sundays \(\d+ MB\)$/);
  const file = await (await folder.getFileHandle(streaming().recordings[0]?.fileName ?? '')).getFile();
  expect(await widthOf(URL.createObjectURL(file))).toBe(1920);

  const downloads = catchDownloads();
  await shelf.download();
  expect(await widthOf(downloads[0]?.address)).toBe(1920);
  // The next page has nothing left to do.
  await open().shelf.opened;
  await expect.poll(stored).toEqual([]);
});

test('a stop while it starts ends the start, and the next press records', async () => {
  const { recorder, record, streamProgramFeed, streaming } = open();
  let arrive = () => {};
  streamProgramFeed.mockImplementationOnce(async () => {
    await new Promise<void>((resolve) => {
      arrive = resolve;
    });
    return undefined;
  });
  const starting = recorder.startLocalRecording();
  recorder.stopLocalRecording();
  await record();
  arrive();
  await starting;
  expect(streaming()).toMatchObject({ recording: true, recordingStatus: expect.stringContaining('Recording the') });
  recorder.stopLocalRecording();
  await expect.poll(() => streaming().recording).toBe(false);
});

test('what a page recorded until it crashed is offered by the next one', async () => {
  await open().record();
  const whileItRuns = open();
  await whileItRuns.shelf.opened;
  expect(whileItRuns.streaming().recordings).toEqual([]);
  expect(whileItRuns.shelf.brokeOffAt).toBe(0);
  // A page that has ended holds nothing.
  const { held = [] } = await navigator.locks.query();
  for (const { name = '' } of held) void navigator.locks.request(name, { steal: true }, () => {});
  const { shelf, streaming } = open();
  await shelf.opened;
  expect(streaming().recordings[0]?.fileName).toMatch(/^corvellan-recording-[\dT-]+Z\.webm$/);
  // To the second, since the console names it.
  expect(Math.abs(Date.now() - shelf.brokeOffAt)).toBeLessThan(5000);
  const later = open().shelf;
  await later.opened;
  expect(later.brokeOffAt).toBe(0);
  const downloads = catchDownloads();
  await shelf.download();
  expect(await widthOf(downloads[0]?.address)).toBe(1920);
});

test('a new recording, a quit and a download that nobody saw end take no recording away', async () => {
  const { shelf, recorder, record, stored, streaming } = open();
  const downloads = catchDownloads();
  await record();
  recorder.stopLocalRecording();
  recorder.stopLocalRecording();
  expect(streaming().recordingStatus).toBe('Finalizing local recording');
  await expect.poll(() => streaming().recordings.length).toBe(1);
  await shelf.download();
  await record();
  await recorder.finish();
  const names = streaming().recordings.map(({ fileName }) => fileName);
  expect(names).toHaveLength(2);
  expect(downloads.map(({ name }) => name)).toEqual([names[1]]);
  expect((await stored()).map(({ fileName }) => fileName)).toEqual(names.toReversed());
  expect((await stored()).map(({ brokeOffAt }) => brokeOffAt)).toEqual([undefined, undefined]);
  await shelf.delete(names[1] ?? '');
  expect((await stored()).map(({ fileName }) => fileName)).toEqual([names[0]]);
});

test('what a full disk refused is stored once there is room again', async () => {
  const recording = new StoredRecording({ owner: 'full', fileName: 'full.webm', type: 'video/webm' });
  onTestFinished(() => recording.forget());
  const add = (text: string) => recording.add(new Blob([text]));
  expect(await add('one ')).toBe(true);
  const put = vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  expect(await Promise.all([add('two '), add('three ')])).toEqual([false, false]);
  put.mockRestore();
  expect(await add('four')).toBe(true);
  const [afterCrash] = await StoredRecording.allOf('full');
  expect(await (await afterCrash?.file())?.text()).toBe('one two three four');
  expect(await new Response((await afterCrash?.recorded())?.stream()).text()).toBe('one two three four');
});
