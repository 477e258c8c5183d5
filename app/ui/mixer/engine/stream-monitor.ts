import { Endings } from '../../../shared/endings.ts';
import { Turns } from '../../shell/engine/turns.ts';
import type { Engine } from '../../shell/engines.ts';
import { Signal } from '../../shell/signal.ts';
import { Status } from '../../shell/status.ts';
import { isUsualOutput } from '../model/devices.ts';
import type { AudioDevices } from './audio-devices.ts';
import { SinkRouter } from './monitor-routers.ts';

export type StreamMonitorSource = 'program' | 'input';

/** The stream's sound after its effects and before them. */
export type StreamMonitorFeeds = {
  /** Nothing while it doesn't run. */
  current(source: StreamMonitorSource): MediaStream | undefined;
  /** Starts what it must. */
  prepare(source: StreamMonitorSource): Promise<MediaStream>;
  /** Hears when one is replaced. Ends with the returned function. */
  watch(listener: () => void): () => void;
};

type StreamMonitorState = {
  readonly source: StreamMonitorSource;
  /** Empty: none. */
  readonly output: string;
  readonly level: number;
  readonly phase: 'off' | 'connecting' | 'on';
};

/** Headphones on the stream's sound. They play on whichever workspace is in front. */
export class StreamMonitor implements Engine {
  readonly state = new Signal<StreamMonitorState>({
    source: 'program',
    output: '',
    level: 0.65,
    phase: 'off',
  });
  readonly status = new Status();
  readonly #router = new SinkRouter();
  readonly #feeds: StreamMonitorFeeds;
  readonly #devices: AudioDevices;
  readonly #endings: Endings;
  #playing: MediaStream | undefined;
  #wanted = false;
  readonly #requests = new Turns();

  constructor(feeds: StreamMonitorFeeds, devices: AudioDevices) {
    this.#feeds = feeds;
    this.#devices = devices;
    this.#endings = new Endings([
      devices.outputs.subscribe(() => this.#follow()),
      feeds.watch(() => this.#follow()),
      devices.returns.subscribe(() => {
        this.#playing = undefined;
        this.#follow();
      }),
    ]);
  }

  async start(choice: Partial<Pick<StreamMonitorState, 'source' | 'output'>> = {}): Promise<void> {
    this.stop();
    this.state.change(choice);
    const { source, output } = this.state.get();
    if (!output) return;
    const isNewest = this.#requests.watch();
    this.#wanted = true;
    this.state.change({ phase: 'connecting' });
    try {
      const stream = await this.#feeds.prepare(source);
      if (!isNewest() || !(await this.#router.route(stream, output, this.state.get().level))) return;
      this.#playing = stream;
      this.#soundsOn();
    } catch (problem) {
      if (isNewest()) this.#giveUp(problem);
    }
  }

  stop(): void {
    this.#wanted = false;
    this.#silence();
    this.status.say('');
  }

  listenTo(source: StreamMonitorSource): void {
    if (this.#wanted) void this.start({ source });
    else this.state.change({ source });
  }

  setLevel(level: number): void {
    this.state.change({ level });
    this.#router.level(level);
  }

  async refreshOutputs(): Promise<void> {
    await this.#devices.list().catch(() => this.status.fail('Audio outputs unavailable'));
  }

  close(): void {
    this.#endings.end();
    this.stop();
  }

  /** A feed or the outputs may have changed. It starts no source by itself: the operator may just have stopped it. */
  #follow(): void {
    const { source, output, phase } = this.state.get();
    if (!this.#wanted || phase === 'connecting') return;
    const stream = this.#feeds.current(source);
    const isThere = isUsualOutput(output) || this.#devices.outputs.get().some(({ deviceId }) => deviceId === output);
    if (!stream || !isThere) this.#giveUp('Monitoring unavailable');
    else if (stream !== this.#playing) void this.#replay(stream);
  }

  async #replay(stream: MediaStream): Promise<void> {
    const { output, level } = this.state.get();
    this.#playing = stream;
    try {
      if (await this.#router.route(stream, output, level)) this.#soundsOn();
    } catch (problem) {
      this.#giveUp(problem);
    }
  }

  #soundsOn(): void {
    this.state.change({ phase: 'on' });
    this.status.say('Monitoring on');
  }

  #giveUp(problem: unknown): void {
    this.#silence();
    this.status.fail(problem, 'Monitoring unavailable');
  }

  #silence(): void {
    this.#requests.take();
    this.#playing = undefined;
    this.#router.stop();
    this.state.change({ phase: 'off' });
  }
}
