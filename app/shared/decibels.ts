export const dbToGain = (decibels: number): number => 10 ** (decibels / 20);

/** Silence is -160 dB, so that it can be counted with. */
export const gainToDb = (gain: number): number => 20 * Math.log10(Math.max(1e-8, gain));
