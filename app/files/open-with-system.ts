import { spawn } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';
import { askPortal } from '../platform/bus/desktop-portal.ts';

/** The desktop found no program, or was cut off. */
const PORTAL_FAILED = 2;

const openers: Readonly<Record<string, string>> = { darwin: 'open', win32: 'explorer' };

/** Hands a folder or an address to the program that the system has for it. Gives whether there was one. */
export async function openWithSystem(target: string): Promise<boolean> {
  const program = openers[process.platform] ?? 'xdg-open';
  const child = spawn(program, [target], { detached: true, stdio: 'ignore' });
  child.unref();
  const opened = new Promise<boolean>((resolve) => {
    child.once('error', () => resolve(false));
    // Explorer ends with 1 whenever it has shown a folder.
    child.once('exit', (code) => resolve(code === 0 || program === 'explorer'));
  });
  // Some run until their window is closed.
  return Promise.race([opened, wait(2000, true, { ref: false })]);
}

/**
 * Opens an address that holds a secret, such as an invitation. Every user of the computer can read a command line, so the
 * desktop is told by its message bus, where it has a portal. Gives whether a program opened it.
 */
export async function openSecretAddress(address: string, bus?: string): Promise<boolean> {
  const request = {
    interface: 'org.freedesktop.portal.OpenURI',
    member: 'OpenURI',
    signature: 'ssa{sv}',
    body: ['', address],
  };
  const response = await askPortal(request, bus);
  // Whoever was asked which program to take, and chose none, wants no other to open.
  return response ? response[0] !== PORTAL_FAILED : openWithSystem(address);
}

/** Shows a folder in the system's file manager. Gives what went wrong, else an empty text. */
export async function openFolder(folder: string): Promise<string> {
  return (await openWithSystem(folder)) ? '' : `No file manager opened. The folder is ${folder}`;
}
