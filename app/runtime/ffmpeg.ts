import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { settings } from '../settings.ts';
import { isIntact } from './integrity.ts';

const SHIPPED = 'encoder/ffmpeg.exe';

export type Ffmpeg = {
  readonly ffmpeg: string;
  /** Whether it is the one that was installed. */
  readonly verify: () => Promise<boolean>;
};

/** The one that lies in the runtime folder, vouched for by its inventory; where none was shipped, the computer's own. */
export function ffmpegOf(runtime: string): Ffmpeg {
  const ffmpeg = join(runtime, SHIPPED);
  if (existsSync(ffmpeg)) return { ffmpeg, verify: () => isIntact(runtime, SHIPPED) };
  return { ffmpeg: settings.ffmpegPath, verify: async () => true };
}
