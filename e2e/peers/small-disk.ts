import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { Command } from './network.ts';
import { Peer } from './peer.ts';

const run = promisify(execFile);

/** A disk of a few megabytes in place of a folder, for whoever runs inside. What the folder held is copied to it. */
export class SmallDisk {
  readonly #holder = new Peer('small disk');
  readonly #folder: string;
  #pid = '';

  private constructor(folder: string) {
    this.#folder = folder;
  }

  static async open(folder: string, megabytes: number): Promise<SmallDisk> {
    const disk = new SmallDisk(folder);
    const mount = `cp -a "$0" "$0.copy" && mount -t tmpfs -o size=${megabytes}m disk "$0" && cp -a "$0.copy/." "$0"`;
    // It holds the disk until its input ends, so also a test that is killed leaves none behind.
    const { pid } = await disk.#holder.start(
      ['unshare', '--mount', 'sh', '-c', `${mount} && echo inside; exec cat`, folder],
      { isReady: () => disk.#holder.log.includes('inside') },
    );
    disk.#pid = String(pid);
    return disk;
  }

  enter(command: Command): Command {
    return ['nsenter', '--mount', '--target', this.#pid, `--wd=${process.cwd()}`, ...command];
  }

  /** Leaves no room at all. */
  async fill(): Promise<void> {
    await this.#run(`cat /dev/zero >> "$0/filler" 2>/dev/null; sync; true`);
  }

  async makeRoom(): Promise<void> {
    await this.#run('rm "$0/filler"');
  }

  close(): Promise<void> {
    return this.#holder.close();
  }

  async #run(script: string): Promise<string> {
    const [program, ...args] = this.enter(['sh', '-c', script, this.#folder]);
    return (await run(program, args)).stdout;
  }
}
