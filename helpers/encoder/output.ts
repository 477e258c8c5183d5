import { type ChildProcess, spawn } from 'node:child_process';
import { closeSync } from 'node:fs';
import type { Writable } from 'node:stream';
import { type EncoderOutputStatus, encoderFailureMessage } from '../../app/shared/encoder-api.ts';
import { Refusal } from '../../app/shared/refusal.ts';
import { within } from '../../app/shared/waiting.ts';
import { ffmpegArguments, hideKey, type VideoEncoder } from './ffmpeg.ts';
import { namelessFile } from './nameless-file.ts';
import type { Order } from './order.ts';
import { OutputLog } from './output-log.ts';
import { takesCalls } from './takes-calls.ts';

export type Tools = {
  readonly ffmpeg: string;
  /** A file of certificates that are trusted in place of the system's. Empty: the system's. */
  readonly trustedCertificates: string;
  /** Milliseconds without a slice after which the console counts as gone. */
  readonly idleMs: number;
  /** How long an ffmpeg that is stopped may take to send what it still holds. */
  readonly flushMs: number;
  /** How long a server may take to let us in. */
  readonly callMs: number;
};

/** How long a slice may take to be understood. */
const READING_MS = 2000;

/** One ffmpeg on its way to one server. Once ended, it keeps its log. */
export class Output {
  readonly #order: Order;
  readonly #encoder: VideoEncoder;
  readonly #log: OutputLog;
  readonly #ffmpeg: ChildProcess;
  readonly #input: Writable;
  readonly #ended: Promise<void>;
  /** Settled too when ffmpeg has ended before. */
  readonly #called: Promise<void>;
  readonly #admitted: Promise<void>;
  readonly #idle: NodeJS.Timeout;
  readonly #flushMs: number;
  readonly #callMs: number;
  #isRunning = true;
  #isStopped = false;
  #isServerAway = false;
  #isLooking = false;
  #bytesReceived = 0;

  constructor(order: Order, encoder: VideoEncoder, tools: Tools) {
    this.#order = order;
    this.#encoder = encoder;
    const log = new OutputLog(order.rtmpUrl);
    this.#log = log;
    const { target, preset } = hideKey(order.rtmpUrl);
    const keyFile = preset ? namelessFile(preset) : 'ignore';
    const ffmpeg = spawn(tools.ffmpeg, ffmpegArguments(order, encoder, tools.trustedCertificates, target), {
      stdio: ['pipe', 'ignore', 'pipe', keyFile],
      // With this set, it would write its command line into a file.
      env: { ...process.env, FFREPORT: undefined },
      windowsHide: true,
    });
    if (typeof keyFile === 'number') closeSync(keyFile);
    const { stdin, stderr } = ffmpeg;
    if (!stdin || !stderr) throw new Error('ffmpeg has no pipes');
    this.#ffmpeg = ffmpeg;
    this.#input = stdin;
    this.#flushMs = tools.flushMs;
    this.#callMs = tools.callMs;
    this.#idle = setTimeout(() => void this.stop(), tools.idleMs);
    ffmpeg.on('error', () => log.add('Not found: ffmpeg\n'));
    // Whoever wrote hears of it.
    stdin.on('error', () => {});
    stderr.setEncoding('utf8').on('data', (text: string) => log.add(text));
    this.#ended = new Promise((resolve) => {
      ffmpeg.once('close', () => {
        log.add('\n');
        clearTimeout(this.#idle);
        this.#isRunning = false;
        if (!this.#isStopped) void this.#lookForServer();
        resolve();
      });
    });
    const heard = (isSo: () => boolean) =>
      Promise.race([this.#ended, new Promise<void>((resolve) => stderr.on('data', () => isSo() && resolve()))]);
    this.#called = heard(() => log.hasCalled);
    this.#admitted = heard(() => log.isAdmitted);
  }

  /** Looks again for a server that is away, so nobody does once the console has gone. */
  report(): EncoderOutputStatus {
    const { id, name } = this.#order;
    if (this.#isServerAway) void this.#lookForServer();
    return {
      id,
      name,
      // One that was stopped only sends what it still holds.
      running: this.#isRunning && !this.#isStopped,
      bytesReceived: this.#bytesReceived,
      diagnostic: this.#log.text,
      videoEncoder: this.#encoder,
      exitCode: this.#ffmpeg.exitCode ?? undefined,
      isServerAway: this.#isServerAway || undefined,
    };
  }

  /**
   * Done when ffmpeg has taken the slice, so a slow line holds its sender back. Tells whether the server has let us in, and
   * fails with why the output has ended.
   */
  async write(slice: Uint8Array): Promise<boolean> {
    if (this.#isRunning) this.#idle.refresh();
    const isTaken = await new Promise<boolean>((resolve) => this.#input.write(slice, (failure) => resolve(!failure)));
    if (isTaken) this.#bytesReceived += slice.length;
    else await this.#end();
    if (!this.#log.isAdmitted && this.#isRunning) await this.#comeIn();
    if (!this.#isRunning) throw new Refusal(encoderFailureMessage(this.#log.text, this.#log.isAdmitted));
    return this.#log.isAdmitted;
  }

  stop(): Promise<void> {
    this.#isStopped = true;
    return this.#end();
  }

  kill(): void {
    this.#ffmpeg.kill('SIGKILL');
  }

  async #end(): Promise<void> {
    this.#input.end();
    // A server that has let nobody in gets nothing that is worth waiting for.
    if (this.#log.isAdmitted) await within(this.#flushMs, this.#ended);
    this.kill();
    await this.#ended;
  }

  /** Done when the server has let us in, or never will: until then nobody may be told that we send. */
  async #comeIn(): Promise<void> {
    await within(READING_MS, this.#called);
    // The first slices can be too short to begin with, or the computer too busy: the next one waits in their place.
    if (!this.#log.hasCalled) return;
    await within(this.#callMs, this.#admitted);
    if (this.#log.isAdmitted || !this.#isRunning) return;
    this.#log.add('Connection timed out\n');
    this.kill();
    await this.#ended;
  }

  async #lookForServer(): Promise<void> {
    if (this.#isLooking) return;
    this.#isLooking = true;
    this.#isServerAway = true;
    this.#isServerAway = !(await takesCalls(this.#order.rtmpUrl));
    this.#isLooking = false;
  }
}
