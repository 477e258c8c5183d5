import { expect, onTestFinished, test } from 'vitest';
import type { DesktopBridge } from '../../../../shared/bridge.ts';
import { openTestShell } from '../../../testing/shell.ts';
import { RecordingShelf } from './recording-shelf.ts';
import { StoredRecording } from './stored-recording.ts';

/** Writes one file at a time, as the host does, and takes its time. Its disk may be plugged in later. */
function openHost() {
  const files: Record<string, string> = {};
  const host = { files, isPlugged: true };
  let writing = '';
  async function recordingFolder(request: { op: string; name?: string; bytes?: Uint8Array }) {
    const { op, name = '', bytes } = request;
    if (op === 'current') return host.isPlugged ? { name: 'Sundays' } : undefined;
    if (op === 'begin') {
      writing = name;
      files[name] = '';
    }
    await new Promise((resolve) => setTimeout(resolve, 50));
    if (op === 'write') files[writing] += new TextDecoder().decode(bytes);
    return undefined;
  }
  return { host, bridge: { recordingFolder } as Partial<DesktopBridge> as DesktopBridge };
}

async function recorded(text: string): Promise<StoredRecording> {
  const recording = new StoredRecording({ owner: 'shelf', fileName: `${text}.mp4`, type: 'video/mp4' });
  onTestFinished(() => recording.forget());
  await recording.add(new Blob([text]));
  return recording;
}

test('a recording that ends while the one before it is still being saved waits for its turn', async () => {
  const { host, bridge } = openHost();
  const shelf = new RecordingShelf(openTestShell().shell, async (one) => one, bridge);
  await shelf.opened;
  const [sermon, song] = [await recorded('sermon'), await recorded('song')];
  await Promise.all([shelf.put(sermon, true), shelf.put(song, true)]);
  expect(host.files).toEqual({ 'sermon.mp4': 'sermon', 'song.mp4': 'song' });
});

test('a folder on a disk that was plugged in after the start takes the recording', async () => {
  const { host, bridge } = openHost();
  host.isPlugged = false;
  const { shell } = openTestShell();
  const shelf = new RecordingShelf(shell, async (one) => one, bridge);
  await shelf.opened;
  host.isPlugged = true;
  await shelf.put(await recorded('sermon'), true);
  expect(host.files).toEqual({ 'sermon.mp4': 'sermon' });
  expect(shell.state.streaming.recordingStatus).toMatch('Recording saved to Sundays');
});
