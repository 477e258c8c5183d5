import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { type FileHandle, open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import { finishRecording, type RecordingFormat } from '../../app/files/finish-recording.ts';

export type RecordingFinisher = (recording: ReadableStream, format: RecordingFormat) => Promise<FileHandle>;

/** Gives a file that has lost its name already, so that it is gone once it is closed. */
export const recordingFinisher =
  (ffmpeg: string, folder: string): RecordingFinisher =>
  async (recording, format) => {
    // Others may look into the data folder of an older version.
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const path = join(folder, `${randomUUID()}.${format}`);
    try {
      await finishRecording(ffmpeg, format, Readable.fromWeb(recording), path);
      return await open(path);
    } finally {
      await rm(path, { force: true });
    }
  };
