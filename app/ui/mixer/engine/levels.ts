import { gainToMeterDb } from '../model/master.ts';

export const METER_WINDOW = 1024;
/** Meters are told no more often. */
export const METER_MS = 50;

const samples = new Float32Array(METER_WINDOW);

/** dBFS of its newest samples. */
export function peakOf(analyser: AnalyserNode): number {
  analyser.getFloatTimeDomainData(samples);
  let peak = 0;
  for (let index = 0; index < METER_WINDOW; index += 1) peak = Math.max(peak, Math.abs(samples[index] ?? 0));
  return gainToMeterDb(peak);
}

export function rmsOf(analyser: AnalyserNode): number {
  analyser.getFloatTimeDomainData(samples);
  let power = 0;
  for (let index = 0; index < METER_WINDOW; index += 1) power += (samples[index] ?? 0) ** 2;
  return gainToMeterDb(Math.sqrt(power / METER_WINDOW));
}
