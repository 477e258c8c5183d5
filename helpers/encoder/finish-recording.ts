import { spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import { type FileHandle, open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { refuseUnless } from '../../app/shared/refusal.ts';

/**
 * Many players know no Opus in an MP4. At this rate nobody hears the difference. On a busy computer the browser leaves
 * holes in the sound: most players close them, and the sound would run ahead of the picture.
 */
const formats = {
  mp4: '-f mp4 -i pipe:0 -c:v copy -af aresample=async=100 -c:a aac -b:a 256k -movflags +faststart',
  webm: '-f matroska -i pipe:0 -c copy -cues_to_front 1',
} as const;

export type RecordingFormat = keyof typeof formats;

export type RecordingFinisher = (recording: ReadableStream, format: RecordingFormat) => Promise<FileHandle>;

/**
 * A browser writes a recording as it comes: without its length, and without an index to jump by. This gives the same
 * pictures in a file that every player opens. It has lost its name already, so that it is gone once it is closed.
 */
export const recordingFinisher =
  (ffmpeg: string, folder: string): RecordingFinisher =>
  async (recording, format) => {
    // Others may look into the data folder of an older version.
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    const path = join(folder, `${randomUUID()}.${format}`);
    const work = spawn(ffmpeg, ['-v', 'error', ...formats[format].split(' '), path], {
      stdio: ['pipe', 'ignore', 'inherit'],
      windowsHide: true,
    });
    try {
      await Promise.all([once(work, 'close'), pipeline(Readable.fromWeb(recording), work.stdin)]);
      refuseUnless(work.exitCode === 0, 'The recording could not be finished');
      return await open(path);
    } finally {
      work.kill('SIGKILL');
      await rm(path, { force: true });
    }
  };
