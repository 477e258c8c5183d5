import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync } from 'node:fs';
import type { Socket } from 'node:net';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { promisify } from 'node:util';
import type { Bounds } from '../app/platform/platform.ts';
import { arrangeScreens } from './arrange-screens.ts';

const run = promisify(execFile);

/** A desktop that nobody sees, with real windows: an X display of several screens, a window manager, a message bus. */
export class VirtualDesktop {
  readonly screens: readonly Bounds[];
  readonly env: NodeJS.ProcessEnv;
  /** Where a VNC viewer shows and operates it. */
  readonly viewerSocket: string;
  readonly #programs: readonly ChildProcess[];

  private constructor(
    screens: readonly Bounds[],
    env: NodeJS.ProcessEnv,
    viewerSocket: string,
    programs: readonly ChildProcess[],
  ) {
    this.screens = screens;
    this.env = env;
    this.viewerSocket = viewerSocket;
    this.#programs = programs;
  }

  /** Screens stand side by side, the first is the primary one. The folder keeps what the desktop leaves. */
  static async open(folder: string, sizes: readonly { width: number; height: number }[]): Promise<VirtualDesktop> {
    mkdirSync(folder, { recursive: true });
    let x = 0;
    const screens = sizes.map(({ width, height }) => {
      x += width;
      return { x: x - width, y: 0, width, height };
    });
    const viewerSocket = join(folder, 'viewer');
    const size = `${x}x${Math.max(...screens.map(({ height }) => height))}`;
    // Groups of their own: Ctrl+C must not take the desktop from under the program.
    const display = spawn(
      'Xvnc',
      `-displayfd 3 -geometry ${size} -depth 24 -noreset -nolisten tcp -SecurityTypes None -rfbport -1`
        .split(' ')
        .concat('-rfbunixpath', viewerSocket),
      { detached: true, stdio: ['ignore', 'ignore', 'ignore', 'pipe'] },
    );
    const number = await firstLine(display, 3);
    await arrangeScreens(viewerSocket, screens);

    // Left alone, it puts its socket into the system's temporary folder.
    const address = `--address=unix:path=${encodeURI(join(folder, 'bus'))}`;
    const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address=1', address], { detached: true });
    const env = {
      ...process.env,
      DISPLAY: `:${number}`,
      WAYLAND_DISPLAY: '',
      DBUS_SESSION_BUS_ADDRESS: await firstLine(bus, 1),
      XDG_CONFIG_HOME: folder,
    };
    const windowManager = spawn('openbox', ['--sm-disable'], { env, detached: true, stdio: 'ignore' });
    const programs = [windowManager, bus, display];
    process.once('exit', () => {
      for (const program of programs) program.kill();
    });
    return new VirtualDesktop(screens, env, viewerSocket, programs);
  }

  place(screen: number): Bounds {
    return this.screens[screen] ?? fail(`There is no screen ${screen}`);
  }

  /** What a person sees on one screen, mouse pointer included. */
  async photograph(screen: number, file: string): Promise<void> {
    const { x, y, width, height } = this.place(screen);
    mkdirSync(dirname(file), { recursive: true });
    const input = ['-f', 'x11grab', '-video_size', `${width}x${height}`, '-i', `${this.env.DISPLAY}+${x},${y}`];
    await run('ffmpeg', ['-loglevel', 'error', ...input, '-frames:v', '1', '-y', file]);
  }

  /** `us`, `fr`, `ru`, ... */
  async setKeyboardLayout(layout: string): Promise<void> {
    await run('setxkbmap', [layout], { env: this.env });
  }

  movePointer(x: number, y: number): Promise<string> {
    return this.operate('mousemove', String(x), String(y));
  }

  /** Does with windows, mouse and keyboard what `xdotool` is told. Gives its answer: nothing when it finds no window. */
  async operate(...commands: readonly string[]): Promise<string> {
    try {
      return (await run('xdotool', commands, { env: this.env })).stdout.trim();
    } catch (error) {
      if ((error as { code?: number }).code === 1) return '';
      throw error;
    }
  }

  async close(): Promise<void> {
    for (const program of this.#programs) {
      const ended = once(program, 'exit');
      if (program.kill()) await ended;
    }
  }
}

/** In how many points two pictures differ. */
export async function differences(one: string, other: string): Promise<number> {
  const compared = run('compare', ['-metric', 'AE', one, other, 'null:']);
  // It counts on the channel for errors, and ends with 1 when there are any.
  const { stderr } = await compared.catch((error: { stderr: string }) => error);
  return Number.parseInt(stderr, 10);
}

async function firstLine(program: ChildProcess, descriptor: 1 | 3): Promise<string> {
  const output = program.stdio[descriptor] as Socket;
  const line = once(createInterface(output), 'line');
  const failed = once(program, 'exit').then(() => fail(`${program.spawnfile} ended at once`));
  return String((await Promise.race([line, failed]))[0]);
}

function fail(sentence: string): never {
  throw new Error(sentence);
}
