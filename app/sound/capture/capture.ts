/*
 * Runs one helper process and feeds its standard output to a CaptureStream. `started` resolves
 * once the stream knows its format; a timeout, a refused stream or the helper's end goes through
 * one `fail`, which records the reason, kills the process and rejects. After the start that
 * rejection has no effect, and later reads learn of the end through `error`.
 */
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { helperCommand } from '../../runtime/helper-command.ts';
import { type CaptureBlock, type CaptureSession, INPUT_GONE } from '../../shared/native-capture.ts';
import { Refusal, refuseUnless } from '../../shared/refusal.ts';
import { CaptureStream } from './capture-stream.ts';
import type { CapturePump } from './windows-audio-port.ts';

const START_MS = 10_000;
/** A driver that isn't closed in good order may not open again. */
const DRIVER_END_MS = 1000;

/** One running helper, and the sound that it has delivered. */
export class Capture {
  readonly token = randomBytes(16).toString('hex');
  readonly stream = new CaptureStream();
  /** Settles with the helper's first line. */
  readonly started: Promise<CaptureSession>;
  /** The ASIO device that it holds, if it is one. */
  readonly driver: string | undefined;
  /** Why it has ended. Empty while it runs. */
  error = '';
  transport: CapturePump | undefined;
  readonly #helper: ChildProcessWithoutNullStreams;

  constructor(exe: string, args: readonly string[], driver?: string) {
    const helper = spawn(...helperCommand(exe, args), { windowsHide: true });
    this.#helper = helper;
    this.driver = driver;
    helper.stdin.on('error', () => {});
    // A helper with a driver keeps its input open, since stop sends it a line there.
    if (!driver) helper.stdin.end();
    let complaint = '';
    helper.stderr.on('data', (text) => {
      complaint = (complaint + text).slice(-1024);
    });

    this.started = new Promise((resolve, reject) => {
      const timer = setTimeout(() => fail('Windows input startup timed out'), START_MS);
      const fail = (sentence: string) => {
        clearTimeout(timer);
        // The first reason stands: the kill leads to a 'close', which comes here again with a
        // lesser one.
        this.error ||= sentence;
        helper.kill('SIGKILL');
        reject(new Refusal(this.error));
      };
      helper.on('error', () => fail('Windows capture helper could not start'));
      helper.on('close', () => fail(complaint.trim() || INPUT_GONE));
      helper.stdout.on('data', (bytes: Buffer) => {
        if (this.error) return;
        try {
          this.stream.write(bytes);
        } catch (problem) {
          return fail(problem instanceof Refusal ? problem.message : INPUT_GONE);
        }
        if (!this.stream.format) return;
        clearTimeout(timer);
        resolve({ token: this.token, ...this.stream.format });
      });
    });
  }

  read(): CaptureBlock {
    refuseUnless(!this.error, this.error);
    return this.stream.read();
  }

  stop(): void {
    // Set before the helper goes, so its 'close' can't put another reason here.
    this.error ||= 'Capture session expired';
    this.transport?.stop();
    if (!this.driver) return void this.#helper.kill();
    this.#helper.stdin.end('stop\n');
    // The driver gets a second to close after the stop line, then the process is killed; unref
    // keeps this timer from holding up the host's exit.
    setTimeout(() => this.#helper.kill('SIGKILL'), DRIVER_END_MS).unref();
  }
}
