import { posix, win32 } from 'node:path';

/** Where programs keep a person's data on this kind of system. */
export function dataHome({ platform, env }: Pick<NodeJS.Process, 'platform' | 'env'>, home: string): string {
  if (platform === 'win32') return env.APPDATA || win32.join(home, 'AppData', 'Roaming');
  if (platform === 'darwin') return posix.join(home, 'Library', 'Application Support');
  return env.XDG_DATA_HOME || posix.join(home, '.local', 'share');
}
