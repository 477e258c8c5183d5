/** As long as an analyser's window can be. One for all: a desk reads a hundred meters twenty times a second. */
const samples = new Float32Array(32_768);
/** When each was last looked at, on its context's clock. */
const looks = new WeakMap<AnalyserNode, number>();
/** The audio thread writes this many samples at once. */
const BLOCK = 128;

/** For a meter that is looked at so often. It remembers half as much again, since a busy page looks late. */
export const meterAnalyser = (context: BaseAudioContext, everyMs: number): AnalyserNode =>
  new AnalyserNode(context, { fftSize: 2 ** Math.ceil(Math.log2((1.5 * everyMs * context.sampleRate) / 1000)) });

/** The loudest of an analyser's samples since the last look, as a gain. */
export function peakOf(analyser: AnalyserNode): number {
  const { fftSize, context } = analyser;
  const passed = (context.currentTime - (looks.get(analyser) ?? Number.NEGATIVE_INFINITY)) * context.sampleRate + BLOCK;
  looks.set(analyser, context.currentTime);
  analyser.getFloatTimeDomainData(samples);
  let peak = 0;
  for (let index = Math.max(0, fftSize - Math.ceil(passed)); index < fftSize; index += 1) {
    peak = Math.max(peak, Math.abs(samples[index] ?? 0));
  }
  return peak;
}
