import { execFile } from 'node:child_process';

type Track = Readonly<Record<string, string | number>>;

/** Whatever could be read: the file may not be there yet, or end in the middle of a frame. */
const read = (program: string, args: readonly string[]): Promise<Buffer> =>
  new Promise((resolve) => {
    execFile(program, ['-v', 'quiet', ...args], { encoding: 'buffer', maxBuffer: 2 ** 30 }, (_, out) => resolve(out));
  });

/** A file of picture and sound, as ffmpeg sees and hears it. */
export class Film {
  static readonly sampleRate = 48_000;
  readonly file: string;

  constructor(file: string) {
    this.file = file;
  }

  async tracks(): Promise<{ readonly video?: Track; readonly audio?: Track }> {
    const { streams = [] } = await this.#probe<{ streams?: Track[] }>('-show_streams');
    return Object.fromEntries(streams.map((track) => [track.codec_type, track]));
  }

  /** In seconds, as the file itself says: `undefined` where it doesn't. */
  async length(): Promise<number | undefined> {
    const { format } = await this.#probe<{ format?: { duration?: string } }>('-show_format');
    return format?.duration === undefined ? undefined : Number(format.duration);
  }

  /** When each frame is shown, in seconds. */
  async frames(): Promise<readonly { readonly at: number; readonly isKey: boolean; readonly bytes: number }[]> {
    type Packets = { packets?: { pts_time: string; flags: string; size: string }[] };
    const { packets = [] } = await this.#probe<Packets>('-select_streams', 'v', '-show_packets');
    return packets
      .map(({ pts_time, flags, size }) => ({
        at: Number(pts_time),
        isKey: flags.startsWith('K'),
        bytes: Number(size),
      }))
      .sort((one, other) => one.at - other.at);
  }

  /** Its frames at that size, three bytes a pixel. Those of the last seconds cost a fraction of the work. */
  async pictures(width: number, height: number, which: 'all' | 'newest' = 'all'): Promise<readonly Buffer[]> {
    const input = [...(which === 'all' ? [] : ['-sseof', '-3']), '-i', this.file];
    const scale = `scale=${width}:${height}:flags=area+accurate_rnd+full_chroma_int,format=rgb24`;
    const all = await read('ffmpeg', [...input, '-vf', scale, '-vsync', 'passthrough', '-f', 'rawvideo', '-']);
    const size = width * height * 3;
    return Array.from({ length: Math.floor(all.length / size) }, (_, at) => all.subarray(at * size, (at + 1) * size));
  }

  /** Its left side, from the film's start on. */
  async sound(): Promise<Float32Array> {
    const filter = `aresample=${Film.sampleRate}:async=1:first_pts=0,pan=mono|c0=c0`;
    const all = await read('ffmpeg', ['-copyts', '-i', this.file, '-af', filter, '-f', 'f32le', '-']);
    return new Float32Array(Uint8Array.from(all).buffer);
  }

  async #probe<T>(...args: readonly string[]): Promise<T> {
    return JSON.parse(String(await read('ffprobe', [...args, '-of', 'json', this.file])) || '{}');
  }
}
