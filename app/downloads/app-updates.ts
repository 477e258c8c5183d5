/*
 * Brings the Windows program up to date, and tells users of other systems what to do instead. A
 * check reads the release feed and keeps it. A download fetches the installer which that feed
 * describes into a `.part` file, and renames it once its bytes match. The launch compares the file
 * again before a detached PowerShell script takes over. Each step uses what the one before left in
 * the private fields, so they need this order. While the phase is checking, downloading or
 * installing, no new check or download begins.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, open, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Fetch } from '../origin/request-forwarder.ts';
import { newerVersion, type UpdateState } from '../shared/app-update.ts';
import { isOneOf, isRecordOf, isText, isTextLike, isWholeWithin } from '../shared/check.ts';
import { type DesktopPlatform, desktopDownloads, releaseFeedPath } from '../shared/desktop-downloads.ts';
import { Refusal } from '../shared/refusal.ts';
import { boundedBlocks, DISK_FULL, fetchFile, fetchJson, isDiskFull, NotPublished, refuse } from './download.ts';
import { type Fingerprint, fileMatches } from './fingerprint.ts';

type UpdateFeed = Fingerprint & { readonly version: string; readonly url: string };

/** Starts a program that outlives this one. Settles as soon as it runs. */
export type StartAlone = (program: string, args: readonly string[], env: NodeJS.ProcessEnv) => Promise<void>;

type Options = {
  readonly version: string;
  /** Where installers are kept. */
  readonly folder: string;
  readonly service: Fetch;
  readonly platform: NodeJS.Platform;
  readonly start: StartAlone;
};

/**
 * Waits for this program to end, installs, and opens it again. Paths come by the environment and are taken literally:
 * this shell ends a quoted text at a typographic quote too, and reads brackets in a folder's name as a pattern.
 */
const HAND_OVER = [
  "$ErrorActionPreference = 'Stop'",
  'Wait-Process -Id $env:CORVELLAN_UPDATE_PID -Timeout 60 -ErrorAction SilentlyContinue',
  'if (Get-Process -Id $env:CORVELLAN_UPDATE_PID -ErrorAction SilentlyContinue) { exit 1 }',
  "$setup = [Diagnostics.ProcessStartInfo]::new($env:CORVELLAN_UPDATE_INSTALLER, '/S')",
  "$setup.WindowStyle = 'Hidden'",
  '[Diagnostics.Process]::Start($setup).WaitForExit()',
  'if (-not (Test-Path -LiteralPath $env:CORVELLAN_UPDATE_ENTRY)) { exit 1 }',
  `$again = [Diagnostics.ProcessStartInfo]::new($env:CORVELLAN_UPDATE_HOST, ('"' + $env:CORVELLAN_UPDATE_ENTRY + '"'))`,
  '$again.UseShellExecute = $false',
  '$again.CreateNoWindow = $true',
  '[Diagnostics.Process]::Start($again)',
].join('\r\n');

/** Other systems run it from its source. */
const installers: { readonly [platform in NodeJS.Platform]?: DesktopPlatform } = { win32: 'windows', darwin: 'mac' };

const UNVERIFIED = 'Update download could not be verified. Please try again.';

/** Looks for a newer version, fetches its installer, and hands over to it. */
export class AppUpdates {
  readonly #options: Options;
  /**
   * Replaced as a whole by `#set`, not changed in place, so a status handed out earlier keeps its
   * values.
   */
  #state: UpdateState;
  #feed: UpdateFeed | undefined;
  /**
   * The file stays paired with the feed it was checked against, because a later check may put
   * another one into `#feed`.
   */
  #downloaded: { readonly file: string; readonly feed: UpdateFeed } | undefined;

  constructor(options: Options) {
    this.#options = options;
    this.#state = {
      phase: 'idle',
      current: options.version,
      available: false,
      automatic: options.platform === 'win32',
      link: options.platform === 'darwin' ? desktopDownloads.mac.url : undefined,
      progress: 0,
      message: '',
    };
  }

  status(): UpdateState {
    return this.#state;
  }

  async check(): Promise<UpdateState> {
    if (this.#isRunning) return this.#state;
    const system = installers[this.#options.platform];
    if (!system) {
      const message = 'Corvellan runs from its source folder here. To update, get a newer version of that folder.';
      return this.#set({ phase: 'idle', message });
    }
    this.#set({ phase: 'checking', message: '' });
    try {
      const feed = await this.#readFeed(system);
      const available = newerVersion(feed.version, this.#state.current);
      this.#feed = feed;
      return this.#set({ phase: 'idle', latest: feed.version, available });
    } catch (problem) {
      // A 404 for the feed is an ordinary outcome, so the phase goes back to idle. `available:
      // false` also withdraws an earlier offer: `#feed` may still hold it, but `download` refuses
      // without `available`.
      if (problem instanceof NotPublished) {
        return this.#set({
          phase: 'idle',
          available: false,
          message: 'No update has been published on this computer.',
        });
      }
      // A feed of the wrong shape ends here too. `available` and `#feed` keep their earlier
      // values, so an update found before can still be downloaded.
      return this.#set({ phase: 'error', message: 'Update check failed. Try again when you are online.' });
    }
  }

  async download(): Promise<UpdateState> {
    const feed = this.#feed;
    if (!this.#state.automatic) throw new Refusal('Use the Mac installer download for this platform');
    if (this.#isRunning) throw new Refusal('An update is already in progress');
    if (!feed || !this.#state.available) throw new Refusal('Check for a newer version first');
    // Set before the first await, so a second call made meanwhile finds the download running and
    // is refused.
    this.#set({ phase: 'downloading', progress: 0, message: '' });
    this.#downloaded = undefined;
    const file = join(this.#options.folder, `Corvellan-${feed.version}.exe`);
    const part = `${file}.part`;
    try {
      await mkdir(this.#options.folder, { recursive: true });
      await rm(part, { force: true });
      await this.#fetchInstaller(feed, part);
      // By now `#fetchInstaller` has verified the bytes and closed its handle, so an incomplete
      // file doesn't get the `.exe` name.
      await rename(part, file);
    } catch (failure) {
      // A failure of this removal is swallowed, so that the first failure picks the message. A
      // lost connection and a wrong digest read alike, and the caller gets an error state rather
      // than a rejection.
      await rm(part, { force: true }).catch(() => {});
      return this.#set({ phase: 'error', message: isDiskFull(failure) ? DISK_FULL : UNVERIFIED });
    }
    this.#downloaded = { file, feed };
    return this.#set({ phase: 'ready', progress: 100, message: 'Ready to update and restart.' });
  }

  /** The downloaded installer, if it still is what was published. One that isn't has to be fetched again. */
  async verifiedInstaller(): Promise<string> {
    const downloaded = this.#downloaded;
    // A check made after the download moves the phase away from ready, and the installer then has
    // to be downloaded again.
    if (!downloaded || this.#state.phase !== 'ready') throw new Refusal('Download the update first');
    if (await fileMatches(downloaded.file, downloaded.feed)) return downloaded.file;
    throw new Refusal(this.#set({ phase: 'error', message: 'Update file changed. Download it again.' }).message);
  }

  /** `entry`: the script with which `node` opens the program again, once the process `hostId` has ended. */
  async launchInstaller(node: string, entry: string, hostId: number): Promise<void> {
    const installer = await this.verifiedInstaller();
    // `-EncodedCommand` takes the Base64 of UTF-16LE text, which spares the script any quoting on
    // the command line.
    const script = Buffer.from(HAND_OVER, 'utf16le').toString('base64');
    // The script waits up to 60 seconds for `hostId` and exits without installing if that process
    // is still there, so the program has to end soon after this call.
    await this.#options.start(
      'powershell.exe',
      ['-NoProfile', '-NonInteractive', '-WindowStyle', 'Hidden', '-EncodedCommand', script],
      {
        ...process.env,
        CORVELLAN_UPDATE_PID: String(hostId),
        CORVELLAN_UPDATE_INSTALLER: installer,
        CORVELLAN_UPDATE_HOST: node,
        CORVELLAN_UPDATE_ENTRY: entry,
      },
    );
    // Reached once the shell runs. If the start fails, the phase stays ready and the launch can be
    // tried again.
    this.#set({ phase: 'installing' });
  }

  get #isRunning(): boolean {
    return ['checking', 'downloading', 'installing'].includes(this.#state.phase);
  }

  #set(change: Partial<UpdateState>): UpdateState {
    this.#state = { ...this.#state, ...change };
    return this.#state;
  }

  async #readFeed(system: DesktopPlatform): Promise<UpdateFeed> {
    const installer = desktopDownloads[system];
    const feed = await fetchJson(this.#options.service, releaseFeedPath(installer), 16_384);
    // The feed can't send the download elsewhere: its address must equal the one this program
    // already holds. The digest has to be lowercase hex.
    const isFeed = isRecordOf<UpdateFeed>({
      version: isText,
      url: isOneOf([installer.url]),
      size: isWholeWithin(2 ** 20, 2 ** 31),
      sha256: isTextLike(/^[0-9a-f]{64}$/),
    });
    if (!isFeed(feed)) throw new Refusal('Invalid update feed');
    return feed;
  }

  async #fetchInstaller(feed: UpdateFeed, part: string): Promise<void> {
    // The address is the same for each release, so the version makes it distinct: `1.4.0+2` gives
    // `?v=1.4.0%2B2`.
    const address = `${feed.url}?v=${encodeURIComponent(feed.version)}`;
    // `wx+` fails if the file exists, which is why `download` removes a leftover first. The plus
    // allows the first bytes to be read back below.
    const file = await open(part, 'wx+');
    try {
      const response = await fetchFile(this.#options.service, address, 30 * 60_000);
      // Compared as text, so a missing header (null) is refused as well. `refuse` always throws,
      // and nothing below runs after it.
      if (!response.ok || response.headers.get('Content-Length') !== String(feed.size)) {
        await refuse(response, UNVERIFIED);
      }
      let received = 0;
      for await (const block of boundedBlocks(response, feed.size)) {
        await file.appendFile(block);
        received += block.length;
        // With a size of 2,097,152 bytes, 65,536 received give 3.125, shown as 3. Rounding down
        // keeps 100 for the last byte.
        this.#set({ progress: Math.floor((received * 100) / feed.size) });
      }
      // Puts the bytes on the disk before the file is verified and renamed.
      await file.sync();
      const { buffer: beginning } = await file.read(Buffer.alloc(2), 0, 2, 0);
      if (beginning.toString() !== 'MZ' || !(await fileMatches(part, feed))) throw new Refusal(UNVERIFIED);
    } finally {
      await file.close();
    }
  }
}

export const startAlone: StartAlone = async (program, args, env) => {
  const child = spawn(program, args, { env, detached: true, windowsHide: true, stdio: 'ignore' });
  // `once` rejects if the child emits `error` first, so a program that can't be started fails this
  // call.
  await once(child, 'spawn');
  child.unref();
};
