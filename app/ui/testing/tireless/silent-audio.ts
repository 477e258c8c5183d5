import { vi } from 'vitest';
import {
  BlockCutter,
  type CaptureCommand,
  type CaptureOptions,
  type CaptureReport,
} from '../../audio/multitrack/block-cutter.ts';
import { Stream, Track } from './page-stand-in.ts';

/** A value that moves at once. */
class Param {
  value: number;
  constructor(value = 0) {
    this.value = value;
  }
  setValueAtTime(value: number): this {
    this.value = value;
    return this;
  }
  linearRampToValueAtTime = this.setValueAtTime;
  exponentialRampToValueAtTime = this.setValueAtTime;
  setTargetAtTime = this.setValueAtTime;
  setValueCurveAtTime(): this {
    return this;
  }
  cancelScheduledValues(): this {
    return this;
  }
  cancelAndHoldAtTime = this.cancelScheduledValues;
}

const quiet = new Float32Array(4096);
/** Much slower than sound: only how a take begins and ends is looked at. */
const BLOCK_MS = 1000;

const params = [
  'gain',
  'delayTime',
  'offset',
  'frequency',
  'detune',
  'pan',
  'Q',
  'threshold',
  'ratio',
  'knee',
  'attack',
];

/** Any node of an audio graph. It is silent, and ends when its context's clock says so. */
class SilentNode {
  readonly context: SilentContext;
  onended: (() => void) | null = null;
  readonly reduction = 0;
  readonly parameters = new Map<string, Param>();
  readonly port: object = {};

  constructor(context: SilentContext, options: object = {}) {
    this.context = context;
    for (const name of [...params, 'release', 'playbackRate']) Object.assign(this, { [name]: new Param() });
    for (const [name, value] of Object.entries(options)) {
      Object.assign(this, { [name]: typeof value === 'number' && params.includes(name) ? new Param(value) : value });
    }
  }
  connect(to: unknown): unknown {
    return to;
  }
  disconnect(): void {}
  start(): void {}
  stop(time = 0): void {
    setTimeout(() => this.onended?.(), Math.max(0, time - this.context.currentTime) * 1000);
  }
  getFloatTimeDomainData(): void {}
}

class StreamNode extends SilentNode {
  readonly stream = new Stream([new Track('audio')]);
}

class SilentContext extends EventTarget {
  readonly sampleRate = 48_000;
  readonly baseLatency = 0;
  readonly audioWorklet = { addModule: async () => {} };
  readonly destination = new SilentNode(this);
  state = 'running';
  get currentTime(): number {
    return performance.now() / 1000;
  }
  createGain = () => new SilentNode(this);
  createChannelMerger = this.createGain;
  createChannelSplitter = this.createGain;
  createMediaStreamSource = this.createGain;
  createMediaStreamDestination = () => new StreamNode(this);
  async resume(): Promise<void> {}
  async close(): Promise<void> {
    this.state = 'closed';
  }
}

const nodes = [
  ...['Analyser', 'AudioBufferSource', 'BiquadFilter', 'ChannelMerger', 'ChannelSplitter'],
  ...['ConstantSource', 'Convolver', 'Delay', 'DynamicsCompressor', 'Gain', 'Oscillator', 'StereoPanner', 'WaveShaper'],
];

/** Cuts silence into blocks for the recorder, as its processor does; any other one does nothing. */
class SilentWorklet extends SilentNode {
  override readonly port;

  constructor(
    context: SilentContext,
    name: string,
    { processorOptions }: { readonly processorOptions?: unknown } = {},
  ) {
    super(context);
    const port = {
      onmessage: null as ((event: { readonly data: CaptureReport }) => void) | null,
      postMessage(_command: CaptureCommand) {},
      close() {},
    };
    this.port = port;
    if (name !== 'corvellan-multitrack') return;
    const options = processorOptions as CaptureOptions;
    const cutter = new BlockCutter(context.sampleRate, options, (data) => port.onmessage?.({ data }));
    const silence = options.widths.map((width) => Array.from({ length: width }, () => quiet));
    let frames = 0;
    const ticking = setInterval(() => {
      cutter.capture(silence, quiet.length, frames);
      frames += quiet.length;
    }, BLOCK_MS);
    port.postMessage = (command) => {
      cutter.obey(command);
      if (cutter.isStopped) clearInterval(ticking);
    };
  }
}

/** The browser's audio graph for Node: everything can be joined, and nothing is heard. */
export function standInForAudio(): void {
  vi.stubGlobal('AudioContext', SilentContext);
  vi.stubGlobal('MediaStreamAudioDestinationNode', StreamNode);
  for (const name of nodes) vi.stubGlobal(`${name}Node`, SilentNode);
  vi.stubGlobal('AudioWorkletNode', SilentWorklet);
}
