import { gainToMeterDb } from './master.ts';

export const MOST_FADER = 1.25;

export const faderScale = [
  ['+2', MOST_FADER],
  ['0', 1],
  ['−6', 0.5],
  ['−12', 0.25],
  ['−∞', 0],
] as const;

export const decibels = (gain: number): string => `${gain <= 0.000001 ? '−∞' : gainToMeterDb(gain).toFixed(1)} dB`;

export const panReading = (pan: number): string =>
  Math.abs(pan) < 0.005 ? 'C' : `${Math.round(Math.abs(pan) * 100)}${pan < 0 ? 'L' : 'R'}`;
