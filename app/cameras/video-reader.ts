import { type ChildProcess, spawn } from 'node:child_process';
import { sameContent } from '../shared/keep.ts';
import { Refusal } from '../shared/refusal.ts';
import type { Login } from './address.ts';
import { JpegCutter } from './jpeg-cutter.ts';
import type { VideoSource } from './ptz-cameras.ts';
import { createTunnel, type RtspTunnel } from './rtsp/tunnel.ts';
import { VIDEO_STOPPED } from './stream-address.ts';

const WATCH_MS = 3000;
const SILENCE_MS = 15_000;
/** A picture that is fine moves on within this. */
const FRESH_MS = 2000;

const ffmpegArguments = [
  '-hide_banner -loglevel error -nostdin',
  '-protocol_whitelist pipe,rtsp,tcp,rtp,tls',
  '-f concat -safe 0 -i pipe:0',
  '-map 0:v:0 -an',
  "-vf scale=w='min(1280,iw)':h='min(720,ih)':force_original_aspect_ratio=decrease,fps=15",
  '-threads 2 -c:v mjpeg -q:v 5',
  '-f image2pipe pipe:1',
].flatMap((line) => line.split(' '));

const quote = (value: string): string => `'${value.replaceAll("'", "'\\''")}'`;

/** It goes to the decoder's input: a command line can be read by everybody on the computer. */
const inputList = ({ url, capability }: RtspTunnel): string => `ffconcat version 1.0
file ${quote(url)}
option rtsp_transport tcp
option timeout 5000000
option user_agent ${quote(capability)}
`;

/** Decodes one camera, and holds its newest picture. One that has failed stays so. */
export class PtzVideoReader {
  /** How many pictures there have been. */
  sequence = 0;
  frame: Buffer | null = null;
  error: Error | undefined;
  readonly #onFailure: (problem: Error) => void;
  readonly #cutter = new JpegCutter();
  #lastFrame = performance.now();
  #auth: Login | undefined;
  #tunnel: RtspTunnel | undefined;
  #child: ChildProcess | undefined;
  #watch: NodeJS.Timeout | undefined;

  constructor(onFailure: (problem: Error) => void) {
    this.#onFailure = onFailure;
  }

  async start(ffmpeg: string, source: VideoSource): Promise<void> {
    this.#auth = source.auth;
    this.#tunnel = await createTunnel({ ...source, onFailure: (problem) => this.#fail(problem) });
    // Its complaints would quote the login.
    const child = spawn(ffmpeg, ffmpegArguments, { stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true });
    this.#child = child;
    child.on('error', () => this.#fail(new Refusal('Network video reader could not start.')));
    child.on('exit', () => this.#fail(new Refusal(VIDEO_STOPPED)));
    child.stdout.on('data', (chunk: Buffer) => this.#read(chunk));
    child.stdin.on('error', () => {}).end(inputList(this.#tunnel));
    this.#watch = setInterval(() => {
      if (performance.now() - this.#lastFrame <= SILENCE_MS) return;
      this.#fail(new Refusal('Camera stopped sending video. Check its network connection.'));
    }, WATCH_MS);
  }

  /** Whether its picture is fine, and comes by this login. */
  isFineWith(auth: Login | undefined): boolean {
    const isMoving = this.sequence > 0 && performance.now() - this.#lastFrame < FRESH_MS;
    return !this.error && isMoving && sameContent(auth, this.#auth);
  }

  close(): void {
    clearInterval(this.#watch);
    this.#child?.kill('SIGKILL');
    this.#tunnel?.close();
  }

  #read(chunk: Buffer): void {
    try {
      for (const frame of this.#cutter.cut(chunk)) {
        this.frame = frame;
        this.sequence += 1;
        this.#lastFrame = performance.now();
      }
    } catch (problem) {
      this.#fail(problem instanceof Error ? problem : new Refusal(VIDEO_STOPPED));
    }
  }

  /** The first one is the cause; what follows from it is not said. */
  #fail(problem: Error): void {
    if (this.error) return;
    this.error = problem;
    this.#onFailure(problem);
    this.close();
  }
}
