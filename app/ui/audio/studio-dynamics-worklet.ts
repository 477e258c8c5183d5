import { type DynamicsKind, StudioDynamics } from './dynamics/studio-dynamics.ts';
import {
  processBlock,
  type StudioProcessorCommand,
  type StudioProcessorOptions,
  type StudioProcessorReport,
} from './studio-processor.ts';

const BLOCKS_A_REPORT = 8;

class StudioDynamicsProcessor extends AudioWorkletProcessor {
  readonly #dynamics: StudioDynamics;
  #isRunning = true;
  #blocks = 0;

  constructor({ processorOptions: { kind, values } }: { processorOptions: StudioProcessorOptions<DynamicsKind> }) {
    super();
    this.#dynamics = new StudioDynamics(sampleRate, kind, values);
    this.port.onmessage = ({ data }: MessageEvent<StudioProcessorCommand>) => {
      if (data.stop) this.#isRunning = false;
      else if (data.values) this.#dynamics.configure(data.values);
    };
  }

  process([input]: Float32Array[][], [output]: Float32Array[][]): boolean {
    if (!this.#isRunning) return false;
    processBlock(this.#dynamics, input, output);
    if (++this.#blocks % BLOCKS_A_REPORT === 0) {
      this.port.postMessage({ reduction: this.#dynamics.reduction } satisfies StudioProcessorReport);
    }
    return true;
  }
}

registerProcessor('corvellan-studio-dynamics', StudioDynamicsProcessor);
