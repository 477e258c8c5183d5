import { gainToDb } from '../../../shared/decibels.ts';
import { meterAnalyser, peakOf } from '../../audio/analyser-level.ts';
import { unplug } from '../../audio/seamless-delay.ts';
import type { InsertGraph } from './insert-graph.ts';

/** It is read this often. */
export const TAP_MS = 50;
const SPECTRUM_POINTS = 180;
export const METER_FLOOR = -90;

/** All in dB. `spectrum`: of what goes out, evenly over the octaves from 20 Hz to 20 kHz. */
export type InsertLevels = {
  readonly input: number;
  readonly output: number;
  readonly reduction: number;
  readonly spectrum: readonly number[];
};

const peakDb = (analyser: AnalyserNode): number => Math.max(METER_FLOOR, gainToDb(peakOf(analyser)));

/** Listens before and behind a chain. It is there only while somebody looks: a strip pays for no meters that nobody sees. */
export class InsertTap {
  readonly graph: InsertGraph;
  readonly #pre: AnalyserNode;
  readonly #post: AnalyserNode;
  readonly #bins: Float32Array<ArrayBuffer>;

  constructor(graph: InsertGraph) {
    this.graph = graph;
    this.#pre = meterAnalyser(graph.input.context, TAP_MS);
    this.#post = meterAnalyser(graph.input.context, TAP_MS);
    this.#bins = new Float32Array(this.#post.frequencyBinCount);
    graph.input.connect(this.#pre);
    graph.output.connect(this.#post);
  }

  read(): InsertLevels {
    this.#post.getFloatFrequencyData(this.#bins);
    const spectrum = Array.from({ length: SPECTRUM_POINTS }, (_, point) => {
      const hertz = 20 * 1000 ** (point / (SPECTRUM_POINTS - 1));
      return this.#bins[Math.round((hertz / this.#post.context.sampleRate) * this.#post.fftSize)] ?? METER_FLOOR;
    });
    const reduction = this.graph.reduction();
    return { input: peakDb(this.#pre), output: peakDb(this.#post), reduction, spectrum };
  }

  close(): void {
    unplug(this.graph.input, this.#pre);
    unplug(this.graph.output, this.#post);
  }
}
