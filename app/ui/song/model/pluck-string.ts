import { clamp } from '../../../shared/clamp.ts';

/** A Karplus-Strong string: a burst of noise runs round a delay of one period, and gets duller each time. */
export function pluckString(sampleRate: number, frequency: number, damping: number, decay: number, seed = 19) {
  const samples = new Float32Array(Math.ceil(sampleRate * clamp(3 * decay, 0.2, 8)));
  const blend = clamp(damping, 0.05, 0.8);
  // The blend delays too: without taking it off, high notes would be flat.
  const delay = Math.max(2, sampleRate / frequency - blend);
  const line = new Float32Array(Math.ceil(delay) + 3);
  const loss = Math.exp(-1 / (sampleRate * Math.max(0.08, decay)));
  const burst = Math.ceil(sampleRate / frequency);
  let [random, lastTap, peak] = [seed >>> 0, 0, 0];
  for (let index = 0; index < samples.length; index += 1) {
    const write = index % line.length;
    const read = write - delay + (write < delay ? line.length : 0);
    const whole = Math.floor(read);
    const share = read - whole;
    const tap = (line[whole] ?? 0) * (1 - share) + (line[(whole + 1) % line.length] ?? 0) * share;
    let value = (tap * (1 - blend) + lastTap * blend) * loss;
    if (index < burst) {
      random = (Math.imul(random, 1_664_525) + 1_013_904_223) >>> 0;
      value += ((random / 2 ** 32) * 2 - 1) * Math.sin((Math.PI * index) / burst);
    }
    lastTap = tap;
    line[write] = value;
    samples[index] = value;
    peak = Math.max(peak, Math.abs(value));
  }
  const scale = peak > 0 ? 0.7 / peak : 1;
  for (let index = 0; index < samples.length; index += 1) samples[index] = (samples[index] ?? 0) * scale;
  return samples;
}
