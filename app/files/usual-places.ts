import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, posix, win32 } from 'node:path';

export type Place = { readonly name: string; readonly path: string };

const driveLetters = [...'CDEFGHIJKLMNOPQRSTUVWXYZ'];

/** Where people keep their files, on this kind of system. Not every place exists. */
export function usualPlaces(platform: NodeJS.Platform, home: string): readonly Place[] {
  const { join, basename } = platform === 'win32' ? win32 : posix;
  const user = basename(home);
  const mounts = platform === 'darwin' ? ['/Volumes'] : [join('/media', user), join('/run/media', user)];
  return [
    { name: 'Documents', path: join(home, 'Documents') },
    { name: 'Home', path: home },
    { name: 'Desktop', path: join(home, 'Desktop') },
    { name: 'Downloads', path: join(home, 'Downloads') },
    ...(platform === 'win32'
      ? driveLetters.map((letter) => ({ name: `Drive ${letter}`, path: `${letter}:\\` }))
      : [...mounts.map((path) => ({ name: 'Drives', path })), { name: 'Computer', path: '/' }]),
  ];
}

/** Where this person's downloads go: a Linux desktop may call the folder by a name of its language. */
export async function downloadsFolder(home = homedir(), config = process.env.XDG_CONFIG_HOME): Promise<string> {
  const named = await readFile(join(config || join(home, '.config'), 'user-dirs.dirs'), 'utf8').catch(() => '');
  const [, folder] = /^XDG_DOWNLOAD_DIR="(.+)"/m.exec(named) ?? [];
  return folder?.replace(/^\$HOME(?=\/|$)/, home) ?? join(home, 'Downloads');
}
