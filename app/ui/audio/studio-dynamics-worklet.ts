import { type DynamicsKind, StudioDynamics } from './dynamics/studio-dynamics.ts';
import {
  processBlock,
  type StudioProcessorCommand,
  type StudioProcessorOptions,
  type StudioProcessorReport,
} from './studio-processor.ts';

const BLOCKS_A_REPORT = 8;
/** Longer than any release. Every strip of a desk has a processor, and most strips are empty. */
const SECONDS_TO_REST = 5;

const isSilent = (input: readonly Float32Array[] = []): boolean =>
  input.every((samples) => samples.every((sample) => sample === 0));

class StudioDynamicsProcessor extends AudioWorkletProcessor {
  readonly #dynamics: StudioDynamics;
  #isRunning = true;
  #blocks = 0;
  #silentSince = 0;
  #told = 0;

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
    if (!isSilent(input)) this.#silentSince = currentTime;
    else if (currentTime - this.#silentSince > SECONDS_TO_REST) return true;
    processBlock(this.#dynamics, input, output);
    if (++this.#blocks % BLOCKS_A_REPORT === 0) this.#tell(Math.round(10 * this.#dynamics.reduction) / 10);
    return true;
  }

  #tell(reduction: number): void {
    if (reduction === this.#told) return;
    this.#told = reduction;
    this.port.postMessage({ reduction } satisfies StudioProcessorReport);
  }
}

registerProcessor('corvellan-studio-dynamics', StudioDynamicsProcessor);
