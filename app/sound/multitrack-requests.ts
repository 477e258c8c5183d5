import type { Handler } from '../bridge/bridge-server.ts';
import type { FileDialogs } from '../files/file-dialogs.ts';
import { refuseServerPath } from '../files/server-path.ts';
import { splitBlock } from '../shared/joined-block.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import { inDiskWords } from './disk-words.ts';
import type { MultitrackRecorder } from './multitrack-recorder.ts';

const LONGEST_PATH = 4096;

export function multitrackRequests(recorder: MultitrackRecorder, dialogs: Pick<FileDialogs, 'choose'>): Handler {
  function refuseWhileRecording(): void {
    if (recorder.take) throw new Refusal('Stop recording before changing folders');
  }

  async function chooseFolder(): Promise<unknown> {
    refuseWhileRecording();
    const folder = await dialogs.choose({ purpose: 'folder', title: 'Choose multitrack recording folder' });
    if (folder) {
      // A controller can have started a take while the dialog stood.
      refuseWhileRecording();
      recorder.directory = folder;
    }
    return recorder.status();
  }

  async function openTake(): Promise<unknown> {
    const filter = { name: 'Corvellan take', extension: 'json' };
    const file = await dialogs.choose({ purpose: 'open', title: 'Open Corvellan multitrack take', filter });
    return file ? recorder.openPlayback(file) : null;
  }

  async function answer(request: unknown): Promise<unknown> {
    const fields = asRecord(request);
    const { op, file, reason } = fields;
    if (typeof op !== 'string') throw new Refusal('Unavailable');
    switch (op) {
      case 'status':
        return recorder.status();
      case 'choose':
        return chooseFolder();
      case 'open-playback':
        return openTake();
      case 'restore-playback':
        if (typeof file !== 'string' || file.length > LONGEST_PATH) throw new Refusal('Invalid saved take');
        refuseServerPath(file);
        return recorder.openPlayback(file);
      case 'last-playback':
        return recorder.openPlayback();
      case 'read-playback':
        return recorder.readPlayback(fields);
      case 'start':
        return recorder.start(fields);
      case 'write':
        return recorder.write(splitBlock(fields));
      case 'stop':
        return recorder.stop(reason);
      default:
        throw new Refusal('Invalid recorder action');
    }
  }

  return (request) => answer(request).catch((problem) => Promise.reject(inDiskWords(problem)));
}
