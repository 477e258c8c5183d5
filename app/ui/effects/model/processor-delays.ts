// Apart from the catalogue: the audio thread's scripts hold these numbers, and nothing else of it.

/** In samples, as are the others. */
export const TUNE_LATENCY = 4096;
export const DENOISE_LATENCY = 2047;
/** A wave shaper at twice the rate has a filter on its way up and one on its way down. */
export const OVERSAMPLING_LATENCY = 128;

export const limiterLookAhead = (rate: number): number => Math.ceil((rate * 6) / 1000);
