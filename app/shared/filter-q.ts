import { gainToDb } from './decibels.ts';

/** What a browser's filter takes as its Q: those of low-pass and high-pass ask for the height of their peak, in dB. */
export const filterQ = (type: string, q: number): number =>
  type === 'lowpass' || type === 'highpass' ? gainToDb(q) : q;
