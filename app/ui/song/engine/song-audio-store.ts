import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import { wait } from '../../../shared/waiting.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { LONGEST_NAME, type SongArrangement } from '../model/arrangement.ts';
import { MOST_AUDIO_BYTES, type SongAudioAsset, UNSUPPORTED_AUDIO } from '../model/song-audio.ts';
import type { SongStrip } from '../model/song-package.ts';
import type { JobAnswer, JobOrder, SongAudioJobs, Stretch } from './song-audio-jobs.ts';

/** Samples that are copied before the page may do something else. */
const SLICE = 2 ** 22;
export const OUTLINE_COLUMNS = 200;
const MOST_OUTLINES = 2000;

type Outline = readonly number[];
type Args<Job extends keyof SongAudioJobs> =
  Parameters<SongAudioJobs[Job]> extends [string, ...infer Rest] ? Rest : never;

/** The sounds of one account's songs, kept on this computer. None is ever removed: a snapshot may still play it. */
export class SongAudioStore {
  readonly #owner: string;
  readonly #waiting = new Map<number, (answer: JobAnswer) => void>();
  readonly #outlines = new Map<string, Promise<Outline>>();
  /** By asset: the outlines that were asked for in this moment. */
  readonly #gathering = new Map<string, { stretches: Stretch[]; drawn: Promise<readonly Outline[]> }>();
  #worker: Worker | undefined;
  #lastId = 0;

  constructor(owner: string) {
    this.#owner = owner;
  }

  /** Takes the samples away from the caller. */
  put(asset: SongAudioAsset): Promise<void> {
    const buffers = asset.channels.flatMap(({ buffer }) => (buffer instanceof ArrayBuffer ? buffer : []));
    return this.#ask('put', [asset], buffers);
  }

  /** At the context's rate, since that is how the browser decodes. */
  async import(context: BaseAudioContext, file: File): Promise<{ id: string; name: string; seconds: number }> {
    refuseUnless(file.size <= MOST_AUDIO_BYTES, 'Audio file exceeds 256 MB');
    // An hour of MP3 is a small file, and 1.4 GB once it is decoded.
    refuseUnless((await secondsOf(file)) * context.sampleRate * 4 <= MOST_AUDIO_BYTES, UNSUPPORTED_AUDIO);
    const decoded = await context.decodeAudioData(await file.arrayBuffer()).catch((problem: Error) => {
      throw new Refusal(`${file.name}: ${problem.message}`);
    });
    refuseUnless(decoded.numberOfChannels <= 2, 'Import mono or stereo audio');
    refuseUnless(decoded.length * decoded.numberOfChannels * 4 <= MOST_AUDIO_BYTES, UNSUPPORTED_AUDIO);
    const [id, name] = [randomUuid(), file.name.slice(0, LONGEST_NAME)];
    const channels = Array.from({ length: decoded.numberOfChannels }, (_, side) =>
      decoded.getChannelData(side).slice(),
    );
    await this.put({ id, name, rate: decoded.sampleRate, channels });
    return { id, name, seconds: decoded.duration };
  }

  async buffer(id: string): Promise<AudioBuffer> {
    const { channels, rate: sampleRate } = await this.#ask('get', [id]);
    const length = channels[0]?.length ?? 0;
    const buffer = new AudioBuffer({ numberOfChannels: channels.length, length, sampleRate });
    for (const [side, samples] of channels.entries()) {
      for (let at = 0; at < length; at += SLICE) {
        if (at > 0) await wait();
        buffer.getChannelData(side).set(samples.subarray(at, at + SLICE), at);
      }
    }
    return buffer;
  }

  outline(stretch: Stretch): Promise<Outline> {
    const key = `${stretch.asset} ${stretch.offset} ${stretch.duration.toFixed(4)}`;
    const outline = this.#outlines.get(key) ?? this.#gather(stretch);
    if (this.#outlines.size >= MOST_OUTLINES) this.#outlines.clear();
    this.#outlines.set(key, outline);
    outline.catch(() => this.#outlines.delete(key));
    return outline;
  }

  transients(stretch: Stretch, threshold: number, minimumGap: number) {
    return this.#ask('transients', [stretch, threshold, minimumGap]);
  }

  writePackage(song: SongArrangement, strips: readonly SongStrip[]): Promise<Blob> {
    return this.#ask('writePackage', [song, strips]);
  }

  readPackage(file: Blob) {
    return this.#ask('readPackage', [file]);
  }

  /** What is asked afterwards starts the worker anew. */
  close(): void {
    this.#worker?.terminate();
    this.#worker = undefined;
    for (const [id, hear] of this.#waiting) hear({ id, refusal: 'Audio storage failed' });
  }

  async #gather(stretch: Stretch): Promise<Outline> {
    const { asset } = stretch;
    const stretches: Stretch[] = [];
    const batch = this.#gathering.get(asset) ?? {
      stretches,
      drawn: Promise.resolve().then(() => {
        this.#gathering.delete(asset);
        return this.#ask('outlines', [asset, stretches, OUTLINE_COLUMNS]);
      }),
    };
    this.#gathering.set(asset, batch);
    const place = batch.stretches.push(stretch) - 1;
    return (await batch.drawn)[place] ?? [];
  }

  #ask<Job extends keyof SongAudioJobs>(job: Job, args: Args<Job>, transfer: Transferable[] = []) {
    const order: JobOrder = { id: ++this.#lastId, job, args: [this.#owner, ...args] };
    return new Promise<Awaited<ReturnType<SongAudioJobs[Job]>>>((resolve, reject) => {
      this.#waiting.set(order.id, ({ result, refusal }) => {
        this.#waiting.delete(order.id);
        if (refusal === undefined) resolve(result as Awaited<ReturnType<SongAudioJobs[Job]>>);
        else reject(new Refusal(refusal));
      });
      this.#worker ??= this.#startWorker();
      this.#worker.postMessage(order, transfer);
    });
  }

  #startWorker(): Worker {
    const worker = new Worker(new URL('./song-audio-worker.ts', import.meta.url), { type: 'module' });
    worker.onmessage = ({ data }: MessageEvent<JobAnswer>) => this.#waiting.get(data.id)?.(data);
    worker.onerror = () => this.close();
    return worker;
  }
}

/** Without decoding it. 0 where the file doesn't tell: the decoder then has the word. */
function secondsOf(file: Blob): Promise<number> {
  const address = URL.createObjectURL(file);
  const audio = Object.assign(new Audio(), { preload: 'metadata', src: address });
  return new Promise((resolve) => {
    const tell = () => {
      resolve(Number.isFinite(audio.duration) ? audio.duration : 0);
      audio.removeAttribute('src');
      URL.revokeObjectURL(address);
    };
    audio.onloadedmetadata = tell;
    audio.onerror = tell;
  });
}
