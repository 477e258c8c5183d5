import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { open } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { Ffmpeg } from '../runtime/ffmpeg.ts';
import { refuseUnless } from '../shared/refusal.ts';

/**
 * For ffmpeg: keeps the sound with its pictures, and in tune. No sound card's clock is the computer's. Stretched by 0.05% at
 * most, and only from 30 ms on, nobody hears it; without it, each tenth of a second between them would be a hole. The
 * browser's time stamps wobble by less.
 */
export const SOUND_IN_STEP = '-af aresample=async=25:min_comp=0.03';

/**
 * Many players know no Opus in an MP4. At this rate nobody hears the difference. On a busy computer the browser leaves
 * holes in the sound: most players close them, and the sound would run ahead of the picture.
 */
const formats = {
  mp4: `-f mp4 -i pipe:0 -c:v copy ${SOUND_IN_STEP} -c:a aac -b:a 256k -movflags +faststart -f mp4`,
  webm: '-f matroska -i pipe:0 -c copy -cues_to_front 1 -f webm',
} as const;

export type RecordingFormat = keyof typeof formats;

/**
 * A browser writes a recording as it comes: without its length, and without an index to jump by. This gives the same
 * pictures in a file that every player opens. `recording`: its bytes, or the number of an open file.
 */
export async function finishRecording(
  ffmpeg: string,
  format: RecordingFormat,
  recording: Readable | number,
  path: string,
): Promise<void> {
  const work = spawn(ffmpeg, ['-v', 'error', '-y', ...formats[format].split(' '), path], {
    stdio: [typeof recording === 'number' ? recording : 'pipe', 'ignore', 'inherit'],
    windowsHide: true,
  });
  try {
    await Promise.all([
      once(work, 'close'),
      typeof recording !== 'number' && work.stdin && pipeline(recording, work.stdin),
    ]);
    refuseUnless(work.exitCode === 0, 'The recording could not be finished');
  } finally {
    work.kill('SIGKILL');
  }
}

export type FileFinisher = (from: string, to: string, format: RecordingFormat) => Promise<void>;

/** Done when the disk has all of it. */
export const fileFinisher =
  ({ ffmpeg, verify }: Ffmpeg): FileFinisher =>
  async (from, to, format) => {
    refuseUnless(await verify(), 'The encoder was changed');
    const recording = await open(from);
    await finishRecording(ffmpeg, format, recording.fd, to).finally(() => recording.close());
    const finished = await open(to, 'r+');
    await finished.sync().finally(() => finished.close());
  };
