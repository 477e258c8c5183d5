import { Refusal } from '../shared/refusal.ts';

/**
 * Refuses a path that a file names and that leads to a server. Merely looking it up would have Windows sign in there, and
 * whoever sent the file could read the operator's login.
 */
export function refuseServerPath(path: string, platform: NodeJS.Platform = process.platform): void {
  if (platform === 'win32' && /^[\\/]{2}/.test(path)) {
    throw new Refusal('A project can’t name files on another computer. Copy them to this one.');
  }
}
