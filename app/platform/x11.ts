import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { Bounds } from './platform.ts';

const run = promisify(execFile);

/** Whether windows stand on an X display. On macOS a program may bring one for itself alone. */
export const hasX11 = ({ platform, env }: Pick<NodeJS.Process, 'platform' | 'env'>): boolean =>
  platform === 'linux' && !!env.DISPLAY;

/** Whether the desktop is one where only programs of an X display may say where their windows stand, and it has none. */
export const lacksXwayland = (system: Pick<NodeJS.Process, 'platform' | 'env'>): boolean =>
  system.platform === 'linux' && !!system.env.WAYLAND_DISPLAY && !hasX11(system);

/** What a tool of the X display says; nothing where it is missing or fails. */
async function ask(tool: string, ...args: string[]): Promise<string | undefined> {
  if (!hasX11(process)) return undefined;
  return run(tool, args, { timeout: 2000 }).then(
    ({ stdout }) => stdout,
    () => undefined,
  );
}

export type Monitor = { readonly name: string; readonly bounds: Bounds };

/** The monitors, the primary one first. */
export async function listMonitors(): Promise<readonly Monitor[]> {
  const lines = (await ask('xrandr', '--listmonitors'))?.split('\n') ?? [];
  const monitors = lines.flatMap((line) => {
    const [, flags, name, width, height, x, y] =
      line.match(/^ *\d+: ([+*]*)(\S+) (\d+)\/\d+x(\d+)\/\d+\+(\d+)\+(\d+)/) ?? [];
    if (!name) return [];
    const bounds = { x: Number(x), y: Number(y), width: Number(width), height: Number(height) };
    return [{ name, bounds, isPrimary: flags?.includes('*') }];
  });
  return monitors.toSorted((one, other) => Number(other.isPrimary) - Number(one.isPrimary));
}

/** Whether there is a display with the tool for it. */
export const canFindWindows = async (): Promise<boolean> => (await ask('xdotool', 'version')) !== undefined;

/** The number of the window whose title ends like this. */
export async function findWindow(ending: string): Promise<number | undefined> {
  const number = Number.parseInt((await ask('xdotool', 'search', '--name', `${ending}$`)) ?? '', 10);
  return Number.isNaN(number) ? undefined : number;
}

/** Asks the desktop to put a window's corner there. */
export async function moveWindow(number: number, { x, y }: Pick<Bounds, 'x' | 'y'>): Promise<void> {
  await ask('xdotool', 'windowmove', String(number), String(x), String(y));
}

/** Takes a window off the screen. It doesn't know, and goes on painting. `false`: nothing here can do that. */
export async function unmapWindow(number: number): Promise<boolean> {
  return (await ask('xdotool', 'windowunmap', '--sync', String(number))) !== undefined;
}

export async function mapWindow(number: number): Promise<void> {
  await ask('xdotool', 'windowmap', '--sync', String(number));
}
