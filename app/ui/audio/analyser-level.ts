/** As long as an analyser's window can be. One for all: a desk reads a hundred meters twenty times a second. */
const samples = new Float32Array(32_768);

/** The loudest of an analyser's newest samples, as a gain. */
export function peakOf(analyser: AnalyserNode): number {
  analyser.getFloatTimeDomainData(samples);
  let peak = 0;
  for (let index = 0; index < analyser.fftSize; index += 1) peak = Math.max(peak, Math.abs(samples[index] ?? 0));
  return peak;
}

/** The strength of an analyser's newest samples, as a gain. */
export function rmsOf(analyser: AnalyserNode): number {
  analyser.getFloatTimeDomainData(samples);
  let power = 0;
  for (let index = 0; index < analyser.fftSize; index += 1) power += (samples[index] ?? 0) ** 2;
  return Math.sqrt(power / analyser.fftSize);
}
