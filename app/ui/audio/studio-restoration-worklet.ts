/*
 * Runs voice tuning or noise reduction on the audio thread. The kind picks a maker once, at
 * construction; after that, blocks go through the effect while commands from the page change it
 * between blocks. Reports go back by one path, whether they are regular readings, a learnt profile
 * or word that the profile was cleared.
 */
import type { EffectKindOn } from '../effects/model/effect-catalog.ts';
import { SpectralDenoise } from './restoration/spectral-denoise.ts';
import { VocalTune } from './restoration/vocal-tune.ts';
import {
  processBlock,
  type StudioProcessorCommand,
  type StudioProcessorOptions,
  type StudioProcessorReport,
} from './studio-processor.ts';

const BLOCKS_A_REPORT = 16;
/**
 * Each effect measures only a part of this; the rest is filled in from here, so a report has all
 * fields.
 */
const nothingHeard = { hz: 0, targetHz: 0, confidence: 0, cents: 0, learning: 0, learned: false };

type Effect = VocalTune | SpectralDenoise;
type RestorationKind = EffectKindOn<'studio-restoration'>;
type Maker = (options: StudioProcessorOptions, report: (report: StudioProcessorReport) => void) => Effect;

const makers: Readonly<Record<RestorationKind, Maker>> = {
  'vocal-tune': ({ values }) => new VocalTune(sampleRate, values),
  // The callback fires from within a block, when the last frame of learning is done.
  denoise: ({ values, profile }, report) =>
    new SpectralDenoise(sampleRate, values, profile, (learnt) => report({ profile: learnt })),
};

class StudioRestorationProcessor extends AudioWorkletProcessor {
  readonly #effect: Effect;
  #isRunning = true;
  #blocks = 0;

  constructor({ processorOptions }: { processorOptions: StudioProcessorOptions<RestorationKind> }) {
    super();
    this.#effect = makers[processorOptions.kind](processorOptions, (report) => this.#report(report));
    this.port.onmessage = ({ data }: MessageEvent<StudioProcessorCommand>) => this.#obey(data);
  }

  process([input]: Float32Array[][], [output]: Float32Array[][]): boolean {
    if (!this.#isRunning) return false;
    processBlock(this.#effect, input, output);
    if (++this.#blocks % BLOCKS_A_REPORT === 0) {
      this.#report({ reduction: this.#effect.reduction, telemetry: { ...nothingHeard, ...this.#effect.telemetry } });
    }
    return true;
  }

  /**
   * One command may carry several parts. They are applied in this order, so a profile sent along
   * with a clear is gone again.
   */
  #obey({ stop, values, profile, action }: StudioProcessorCommand): void {
    const effect = this.#effect;
    if (stop) this.#isRunning = false;
    if (values) effect.configure(values);
    // Profiles and actions concern the noise alone; voice tuning ends here.
    if (!(effect instanceof SpectralDenoise)) return;
    if (profile !== undefined) effect.setProfile(profile);
    if (action === 'learn') effect.learn();
    if (action === 'cancel') effect.cancelLearning();
    // The page is told as well, so that it can drop its own copy of the profile.
    if (action === 'clear') {
      effect.setProfile(null);
      this.#report({ profile: null });
    }
  }

  #report(report: StudioProcessorReport): void {
    this.port.postMessage(report);
  }
}

registerProcessor('corvellan-studio-restoration', StudioRestorationProcessor);
