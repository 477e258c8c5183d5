import type { Engine, EngineMaker } from '../../../shell/engines.ts';
import { Status } from '../../../shell/status.ts';
import { LARGEST_LTC_WAV, type LtcWavAnalysis } from '../../model/timecode/ltc-wav.ts';
import { ltcReading } from '../../model/timecode/readings.ts';
import { type PlaybackControls, playbackControls } from './playback-controls.ts';

const FAILED = 'LTC WAV analysis failed';

/** Reads a recording of timecode in a worker, since a wrong rate is searched for long. Only its range is kept. */
export class LtcInspection implements Engine {
  readonly status = new Status('No LTC WAV analyzed');
  readonly #controls: PlaybackControls;
  #worker: Worker | undefined;

  constructor(controls: PlaybackControls) {
    this.#controls = controls;
  }

  chooseRate(ltcRate: number): void {
    this.#forget();
    this.status.say('Analyze the WAV again for the selected rate');
    this.#controls.forms.change({ ltcRate });
  }

  analyzeLtcFile(file: File): void {
    if (file.size > LARGEST_LTC_WAV) {
      this.#fail('LTC WAV exceeds 16 MB');
      return;
    }
    this.close();
    this.status.say(`Analyzing ${file.name}…`);
    this.#worker = new Worker(new URL('./ltc-worker.ts', import.meta.url), { type: 'module' });
    this.#worker.onerror = () => this.#fail(FAILED);
    this.#worker.onmessage = ({ data }: MessageEvent<LtcWavAnalysis | { error: string }>) => {
      if ('error' in data) return this.#fail(data.error || FAILED);
      this.close();
      const [first = 0, last = 0] = [data.frames[0]?.position, data.frames.at(-1)?.position];
      this.#controls.forms.change({ ltcRange: { first, last } });
      this.status.say(ltcReading(file.name, data));
    };
    this.#worker.postMessage({ file, rateCode: this.#controls.forms.get().ltcRate });
  }

  close(): void {
    this.#worker?.terminate();
    this.#worker = undefined;
  }

  #fail(why: string): void {
    this.#forget();
    this.status.fail(why);
  }

  #forget(): void {
    this.close();
    this.#controls.forms.change({ ltcRange: null, ltcPreview: false });
  }
}

export const ltcInspection: EngineMaker<LtcInspection> = (_, __, engines) =>
  new LtcInspection(engines.get(playbackControls));
