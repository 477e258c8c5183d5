import { spawn } from 'node:child_process';
import { setTimeout as wait } from 'node:timers/promises';

const fileManagers: Readonly<Record<string, string>> = { darwin: 'open', win32: 'explorer' };

/** Shows a folder in the system's file manager. Gives what went wrong, else an empty text. */
export async function openFolder(folder: string): Promise<string> {
  const program = fileManagers[process.platform] ?? 'xdg-open';
  const child = spawn(program, [folder], { detached: true, stdio: 'ignore' });
  child.unref();
  const failed = new Promise<boolean>((resolve) => {
    child.once('error', () => resolve(true));
    // Explorer ends with 1 whenever it has shown a folder.
    child.once('exit', (code) => resolve(code !== 0 && program !== 'explorer'));
  });
  // Some file managers run until their window is closed.
  const shown = wait(2000, false, { ref: false });
  return (await Promise.race([failed, shown])) ? `No file manager opened. The folder is ${folder}` : '';
}
