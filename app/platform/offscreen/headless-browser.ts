import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { findChromium } from '../../../scripts/find-chromium.mjs';
import { within } from '../../shared/waiting.ts';
import { Connection, Session } from '../protocol.ts';
import { offscreenEnvironment, offscreenSwitches } from '../switches.ts';

const LAST_WORD_MS = 3000;

/** A second browser, with a profile that is thrown away. It ends with its pipe, and so with the host. */
export class HeadlessBrowser {
  readonly session: Session;
  /** Its process is gone, by `close` or by itself. */
  readonly ended: Promise<void>;
  readonly #process: ChildProcess;
  readonly #cleared: Promise<void>;
  /** What pages store stays in memory. */
  readonly #context: Promise<string>;

  constructor() {
    const profile = mkdtempSync(join(tmpdir(), 'corvellan-web-source-'));
    this.#process = spawn(findChromium() ?? 'chromium', offscreenSwitches(profile), {
      env: { ...process.env, ...offscreenEnvironment },
      stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    }).on('error', console.error);
    const [, , , commands, answers] = this.#process.stdio;
    const connection = new Connection(answers as Readable, commands as Writable);
    this.session = new Session(connection);
    this.ended = new Promise((resolve) => connection.onEnd(resolve));
    this.#cleared = new Promise((resolve) => this.#process.once('close', resolve))
      .then(() => rm(profile, { recursive: true, force: true, maxRetries: 5 }))
      .catch(console.error);
    this.#context = this.#prepare();
  }

  /** A blank page in a window of its own: one behind another would not be painted. */
  async openPage(): Promise<{ readonly targetId: string; readonly session: Session }> {
    const wish = { url: 'about:blank', browserContextId: await this.#context, newWindow: true };
    const { targetId } = await this.session.send('Target.createTarget', wish);
    const { sessionId } = await this.session.send('Target.attachToTarget', { targetId, flatten: true });
    return { targetId, session: this.session.part(sessionId) };
  }

  async close(): Promise<void> {
    this.session.post('Browser.close');
    await within(LAST_WORD_MS, this.#cleared);
    this.#process.kill('SIGKILL');
  }

  async #prepare(): Promise<string> {
    const { session } = this;
    const { browserContextId } = await session.send('Target.createBrowserContext', {});
    // Granting nothing refuses everything.
    await session.send('Browser.grantPermissions', { browserContextId, permissions: [] });
    await session.send('Browser.setDownloadBehavior', { browserContextId, behavior: 'deny' });
    return browserContextId;
  }
}
