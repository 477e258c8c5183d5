/*
 * Runs one dynamics effect or the flanger on the audio thread. The page sends settings or a stop
 * through the port, and each block goes sample by sample through the effect until the input has
 * been silent for long enough. The reduction goes back to the page every few blocks, if it has
 * changed.
 */
import type { EffectKindOn } from '../effects/model/effect-catalog.ts';
import { StudioDynamics } from './dynamics/studio-dynamics.ts';
import { Flanger } from './movement/flanger.ts';
import {
  processBlock,
  type StereoEffect,
  type StudioProcessorCommand,
  type StudioProcessorOptions,
  type StudioProcessorReport,
} from './studio-processor.ts';

const BLOCKS_A_REPORT = 8;
/** Longer than any release. Every strip of a desk has a processor, and most strips are empty. */
const SECONDS_TO_REST = 5;

/**
 * An input with nothing connected has no channels and counts as silent too.
 */
const isSilent = (input: readonly Float32Array[] = []): boolean =>
  input.every((samples) => samples.every((sample) => sample === 0));

type Options = StudioProcessorOptions<EffectKindOn<'studio-dynamics'>>;

/** The flanger is here since every rack loads this script. */
class StudioDynamicsProcessor extends AudioWorkletProcessor {
  readonly #effect: StereoEffect;
  #isRunning = true;
  #blocks = 0;
  #silentSince = 0;
  #told = 0;

  constructor({ processorOptions: { kind, values } }: { processorOptions: Options }) {
    super();
    this.#effect = kind === 'flanger' ? new Flanger(sampleRate, values) : new StudioDynamics(sampleRate, kind, values);
    this.port.onmessage = ({ data }: MessageEvent<StudioProcessorCommand>) => {
      if (data.stop) this.#isRunning = false;
      else if (data.values) this.#effect.configure(data.values);
    };
  }

  process([input]: Float32Array[][], [output]: Float32Array[][]): boolean {
    if (!this.#isRunning) return false;
    // Any sound restarts the clock. At rest the block is skipped and the output stays at the zeros
    // it came with, but the processor lives on and wakes with the next sound.
    if (!isSilent(input)) this.#silentSince = currentTime;
    else if (currentTime - this.#silentSince > SECONDS_TO_REST) return true;
    processBlock(this.#effect, input, output);
    // Rounded to a tenth of a dB, so that tiny movements don't each cost a message.
    if (++this.#blocks % BLOCKS_A_REPORT === 0) this.#tell(Math.round(10 * this.#effect.reduction) / 10);
    return true;
  }

  #tell(reduction: number): void {
    if (reduction === this.#told) return;
    this.#told = reduction;
    this.port.postMessage({ reduction } satisfies StudioProcessorReport);
  }
}

registerProcessor('corvellan-studio-dynamics', StudioDynamicsProcessor);
