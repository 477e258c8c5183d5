import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { Peer } from './peer.ts';

const run = promisify(execFile);

export const SOUND_RATE = 48_000;
const FORMAT = ['--raw', '--format=float32le', `--rate=${SOUND_RATE}`, '--channels=2', '--latency-msec=100'];
/** Both sides of a sample. */
const FRAME_BYTES = 8;

/** As `ffmpeg` takes it: a steady tone on both sides. */
export const tone = (hertz: number, peak: number): readonly string[] => [
  ...['-f', 'lavfi'],
  ...['-i', `aevalsrc=${peak}*sin(2*PI*${hertz}*t):c=stereo:s=${SOUND_RATE}`],
];

/** A voice that never tires. */
export const speech: readonly string[] = [
  ...['-f', 'lavfi'],
  ...['-i', "flite=voice=slt:text='Good morning and welcome. Please stand as we sing our first song together.'"],
  ...['-af', 'apad=pad_dur=1,aloop=loop=-1:size=1000000'],
];

/** The devices of the server go by the label that the program shows. Its own names take no blanks. */
const nameOf = (label: string): string => label.replaceAll(/\W/g, '_');

/** A private PulseAudio with microphones and outputs that can be played into, listened to and pulled. */
export class SoundServer {
  readonly #peer = new Peer('sound');
  /** The program needs this to find the server. */
  readonly env = { PULSE_SERVER: `unix:${join(this.#peer.folder, 'socket')}` };
  /** What plugs each device in, and its number while it is. */
  readonly #devices = new Map<string, { readonly module: readonly string[]; number?: string }>();
  readonly #players = new Map<string, readonly ChildProcess[]>();
  /** What else it was told, in case it starts again. */
  readonly #setup: (readonly string[])[] = [];

  static async open(): Promise<SoundServer> {
    const server = new SoundServer();
    await server.#start();
    return server;
  }

  /** An accident: it ends without a last word, and starts again as the system starts it, with the devices that are plugged in. */
  async restart(): Promise<void> {
    await this.#peer.stop('SIGKILL');
    await this.#start();
    for (const command of this.#setup) await this.control(...command);
    for (const device of this.#devices.values()) {
      if (device.number) device.number = await this.control('load-module', ...device.module);
    }
  }

  async #start(): Promise<void> {
    const { folder } = this.#peer;
    await this.#peer.start(
      [
        'pulseaudio',
        ...'-n --daemonize=no --exit-idle-time=-1 --use-pid-file=no --disable-shm -L'.split(' '),
        `module-native-protocol-unix socket=${join(folder, 'socket')} auth-anonymous=1`,
      ],
      {
        env: { HOME: folder, XDG_CONFIG_HOME: folder, XDG_RUNTIME_DIR: folder, DBUS_SESSION_BUS_ADDRESS: 'disabled:' },
        isReady: () => this.control('info').then(Boolean, () => false),
      },
    );
  }

  /** Answers as `pactl` does. */
  async control(...command: readonly string[]): Promise<string> {
    return (await run('pactl', command, { env: { ...process.env, ...this.env } })).stdout.trim();
  }

  async addOutput(label: string): Promise<void> {
    await this.#add(label, ['module-null-sink', ...sinkOf(nameOf(label), label)]);
  }

  /** The browser lists no monitor of an output, so it is one in disguise. */
  async addMicrophone(label: string): Promise<void> {
    const name = nameOf(label);
    await this.#always('load-module', 'module-null-sink', ...sinkOf(`${name}_room`, `Before ${label}`));
    await this.#add(label, [
      'module-remap-source',
      `master=${name}_room.monitor`,
      `source_name=${name}`,
      `source_properties="device.description='${label}'"`,
    ]);
  }

  /** A mixing desk's interface: a microphone with many inputs. */
  async addDesk(label: string, inputs: number): Promise<void> {
    const name = nameOf(label);
    const [channels, map] = [`channels=${inputs}`, Array.from({ length: inputs }, (_, input) => `aux${input}`).join()];
    const room = sinkOf(`${name}_room`, `Before ${label}`);
    await this.#always('load-module', 'module-null-sink', ...room, channels, `channel_map=${map}`);
    await this.#add(label, [
      ...['module-remap-source', `master=${name}_room.monitor`, `source_name=${name}`, channels],
      ...[`channel_map=${map}`, `master_channel_map=${map}`, 'remix=no'],
      `source_properties="device.description='${label}'"`,
    ]);
  }

  /**
   * Until something else is played there. Into a desk, on those `inputs` alone, counted from 1. `sound` is an input of
   * `ffmpeg`, with as many channels.
   */
  play(microphone: string, sound: readonly string[], ...inputs: readonly number[]): void {
    this.silence(microphone);
    const channels = String(inputs.length || 2);
    const raw = ['-f', 'f32le', '-ar', String(SOUND_RATE), '-rematrix_maxval', '1', '-ac', channels, '-'];
    const map = inputs.map((input) => `aux${input - 1}`).join();
    const socket = map ? [`--channels=${channels}`, `--channel-map=${map}`, '--no-remix'] : [];
    const maker = spawn('ffmpeg', ['-loglevel', 'error', ...sound, ...raw], { stdio: ['ignore', 'pipe', 'ignore'] });
    const player = spawn('pacat', [...FORMAT, ...socket, `--device=${nameOf(microphone)}_room`], {
      env: { ...process.env, ...this.env },
      stdio: [maker.stdout, 'ignore', 'ignore'],
    });
    // Only the player holds the pipe, so that the maker ends with it, and it with the server.
    maker.stdout.destroy();
    this.#players.set(microphone, [maker, player]);
  }

  silence(microphone: string): void {
    for (const program of this.#players.get(microphone) ?? []) program.kill('SIGKILL');
    this.#players.delete(microphone);
  }

  /** The next seconds of an output, left and right. */
  async listen(output: string, seconds: number): Promise<readonly [Float32Array, Float32Array]> {
    const frames = Math.round(seconds * SOUND_RATE);
    const listener = this.#listener(output);
    const ended = once(listener, 'exit');
    let heard = Buffer.alloc(0);
    for await (const piece of listener.stdout) {
      heard = Buffer.concat([heard, piece]);
      if (heard.length >= frames * FRAME_BYTES) break;
    }
    listener.kill('SIGKILL');
    await ended;
    if (heard.length < frames * FRAME_BYTES) throw new Error(`${output} can't be listened to`);
    const side = (offset: number) =>
      Float32Array.from({ length: frames }, (_, frame) => heard.readFloatLE(frame * FRAME_BYTES + offset));
    return [side(0), side(4)];
  }

  /** Hears an output until the returned function is called, which gives the left side. */
  record(output: string): () => Promise<Float32Array> {
    const listener = this.#listener(output);
    const heard: Buffer[] = [];
    listener.stdout.on('data', (piece: Buffer) => heard.push(piece));
    return async () => {
      const ended = once(listener, 'exit');
      listener.kill('SIGKILL');
      await ended;
      const all = Buffer.concat(heard);
      return Float32Array.from({ length: Math.floor(all.length / FRAME_BYTES) }, (_, frame) =>
        all.readFloatLE(frame * FRAME_BYTES),
      );
    };
  }

  /** dBFS, the left side's next 0.3 s; -120 for silence. A busy machine drops sound, which leaves a tone's peak as it is. */
  async peak(output: string): Promise<number> {
    const [left] = await this.listen(output, 0.3);
    return 20 * Math.log10(left.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 1e-6));
  }

  async pull(label: string): Promise<void> {
    const device = this.#device(label);
    if (device.number) await this.control('unload-module', device.number);
    device.number = undefined;
  }

  /** It comes back under the same id. */
  async plug(label: string): Promise<void> {
    const device = this.#device(label);
    device.number ??= await this.control('load-module', ...device.module);
  }

  async close(): Promise<void> {
    for (const microphone of [...this.#players.keys()]) this.silence(microphone);
    await this.#peer.close();
  }

  #listener(output: string) {
    return spawn('parec', [...FORMAT, `--device=${nameOf(output)}.monitor`], {
      env: { ...process.env, ...this.env },
      stdio: ['ignore', 'pipe', 'ignore'],
    });
  }

  async #always(...command: readonly string[]): Promise<void> {
    this.#setup.push(command);
    await this.control(...command);
  }

  #add(label: string, module: readonly string[]): Promise<void> {
    this.#devices.set(label, { module });
    return this.plug(label);
  }

  #device(label: string) {
    const device = this.#devices.get(label);
    if (!device) throw new Error(`There is no device called ${label}`);
    return device;
  }
}

/** Without rewinds an idle one answers at once, not up to two seconds late. */
const sinkOf = (name: string, label: string): readonly string[] => [
  `sink_name=${name}`,
  `rate=${SOUND_RATE}`,
  'format=float32le',
  'norewinds=1',
  `sink_properties="device.description='${label}'"`,
];

/** A booth's sound: "Speakers" and "Microphone", which are the usual ones, and "Headphones". */
export async function openBoothSound(): Promise<SoundServer> {
  const server = await SoundServer.open();
  await server.addOutput('Speakers');
  await server.addOutput('Headphones');
  await server.addMicrophone('Microphone');
  await server.control('set-default-sink', 'Speakers');
  await server.control('set-default-source', 'Microphone');
  return server;
}
