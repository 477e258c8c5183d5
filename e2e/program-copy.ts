import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import {
  closeSync,
  existsSync,
  mkdirSync,
  openSync,
  readdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { findChromium } from '../scripts/find-chromium.mjs';
import { Door, type Page, type PageTest } from './door.ts';
import { until } from './patience.ts';
import type { Command } from './peers/network.ts';
import type { SoundServer } from './peers/sound-server.ts';
import { type Process, processesOf, signalAll } from './processes.ts';
import type { VirtualDesktop } from './virtual-desktop.ts';

const root = fileURLToPath(new URL('..', import.meta.url));
const QUIT_MS = 20_000;

/** The processes of the program, by their command lines. */
const parts = {
  host: /build\/main\.js/,
  browser: /^(?!.*--type=).*--remote-debugging-pipe/,
  pages: /--type=renderer/,
  sound: /audio\.mojom\.AudioService/,
  service: /service\/service\.js/,
  encoder: /corvellan-audio-bridge/,
  holder: /--hold/,
  plugins: /corvellan-vst3-host/,
  companion: /lighting\/desktop-entry/,
};

/** Each copy has helpers of its own: many run on one computer. */
type Ports = { readonly service: number; readonly https: number; readonly encoder: number; readonly lighting: number };

/** The whole program on a desktop of its own: its processes, their start and their end. */
export class ProgramCopy {
  readonly screens: VirtualDesktop;
  readonly ports: Ports;
  readonly log: string;
  /** The program's data folder. */
  readonly data: string;
  readonly folder: string;
  readonly #env: NodeJS.ProcessEnv;
  /** Of processes, by the number of the one that leads or led them. */
  readonly #groups = new Set<number>();
  #program: ChildProcess | undefined;
  #door: Door | undefined;
  #surround = (start: Command) => start;

  protected constructor(folder: string, screens: VirtualDesktop, ports: Ports) {
    this.screens = screens;
    this.ports = ports;
    this.folder = folder;
    this.log = join(folder, 'program.log');
    this.data = join(folder, 'data');
    this.#env = {
      ...screens.env,
      // A browser that is killed leaves its temporary files behind.
      TMPDIR: folder,
      CORVELLAN_DATA: this.data,
      CORVELLAN_DEBUG_SOCKET: join(folder, 'door'),
      // Not the computer's own, which every start would scan.
      CORVELLAN_VST3_PATH: join(folder, 'plugins'),
      PORT: String(ports.service),
      CORVELLAN_HTTPS_PORT: String(ports.https),
      CORVELLAN_ENCODER_PORT: String(ports.encoder),
      CORVELLAN_LIGHTING_PORT: String(ports.lighting),
    };
  }

  /** Before the start: links for receivers then name the service, as on a computer that is set up for them. */
  openToNetwork(name = '127.0.0.1'): void {
    this.#env.CORVELLAN_NETWORK_ADDRESS = `http://${name}:${this.ports.service}`;
  }

  /** Before the start: its microphones and outputs are those of that server. */
  connectSound({ env }: SoundServer): void {
    Object.assign(this.#env, env);
  }

  /** Before the start: it finds the plug-ins of these folders. On a busy machine they may be late, and stay. */
  installPlugins(...folders: readonly string[]): void {
    Object.assign(this.#env, { CORVELLAN_VST3_PATH: folders.join(':'), CORVELLAN_VST3_BLOCK_MS: '10000' });
  }

  /** Before the start: the computer has neither a message bus nor these programs, and can't install any. */
  takeAway(...programs: readonly string[]): void {
    const folder = join(this.folder, 'programs');
    mkdirSync(folder);
    const hidden = new Set([...programs, 'apt-get', 'dbus-launch', 'dbus-daemon']);
    for (const place of (this.#env.PATH ?? '').split(':').filter(existsSync)) {
      for (const name of readdirSync(place)) {
        if (hidden.has(name)) continue;
        hidden.add(name);
        symlinkSync(join(place, name), join(folder, name));
      }
    }
    Object.assign(this.#env, { PATH: folder, DBUS_SESSION_BUS_ADDRESS: 'disabled:' });
  }

  /** Before the start: the person's own folder, where browsers find the certificates that they trust. */
  setHome(folder: string): void {
    this.#env.HOME = folder;
  }

  /** Before the start: it is started by this command line, as inside a namespace, whose ports no test can reach. */
  startInside(surround: (start: Command) => Command): void {
    this.#surround = surround;
  }

  /** Before the start: its one camera shows this `.y4m` film, round and round. */
  connectCamera(film: string): void {
    const browser = join(this.folder, 'browser-with-camera');
    const camera = `--use-fake-device-for-media-stream '--use-file-for-fake-video-capture=${film}'`;
    writeFileSync(browser, `#!/bin/sh\nexec '${findChromium()}' ${camera} "$@"\n`, { mode: 0o755 });
    this.#env.CORVELLAN_CHROMIUM = browser;
  }

  /** Starts the program and waits until its page is there. */
  async start(): Promise<void> {
    const program = this.launch();
    this.#program = program;
    const failed = once(program, 'exit').then(() => {
      throw new Error(`The program ended at its start:\n${readFileSync(this.log, 'utf8')}`);
    });
    this.#door = await Promise.race([Door.open(this.#env.CORVELLAN_DEBUG_SOCKET ?? ''), failed]);
    failed.catch(() => {});
  }

  /** Types `npm start`, once more if it runs already; with a file, as the file manager does. */
  launch(...files: string[]): ChildProcess {
    const log = openSync(this.log, 'a');
    const [command, ...args] = this.#surround([process.execPath, 'scripts/start.mjs', ...files]);
    const program = spawn(command, args, {
      cwd: root,
      env: this.#env,
      detached: true,
      stdio: ['ignore', log, log],
    });
    closeSync(log);
    if (program.pid !== undefined) this.#groups.add(program.pid);
    return program;
  }

  /** Presses Ctrl+C, and gives how the program ended. */
  quit(): Promise<number | null> {
    this.#program?.kill('SIGINT');
    return this.ended();
  }

  get isRunning(): boolean {
    return this.#program?.exitCode === null && this.#program.signalCode === null;
  }

  /** How the program ended by itself. */
  async ended(): Promise<number | null> {
    const program = this.#program;
    if (program && this.isRunning) await once(program, 'exit');
    return program?.exitCode ?? null;
  }

  /** Every process that works for this copy of the program. */
  processes(): readonly Process[] {
    return processesOf(this.data, this.#groups);
  }

  /** An accident: the process ends without a last word, or gets another signal. */
  kill(part: keyof typeof parts, signal: NodeJS.Signals = 'SIGKILL'): void {
    const victims = this.processes().filter(({ command }) => parts[part].test(command));
    if (victims.length === 0) throw new Error(`No ${part} runs`);
    signalAll(victims, signal);
  }

  /** Afterwards nothing runs that could write into the folder, in whatever state the program was. */
  async close(): Promise<void> {
    // A host that stands still would never quit.
    signalAll(this.processes(), 'SIGCONT');
    await Promise.race([this.quit(), wait(QUIT_MS, undefined, { ref: false })]);
    await until('the processes to end', async () => {
      const left = this.processes();
      signalAll(left, 'SIGKILL');
      return left.length === 0;
    });
    await this.screens.close();
  }

  protected page(isIt: PageTest): Page {
    if (!this.#door) throw new Error('The program was not started');
    return this.#door.page(isIt);
  }
}
