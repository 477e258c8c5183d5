import { peakOf, rmsOf } from '../../audio/analyser-level.ts';
import { gainToMeterDb, QUIETEST_DB } from '../model/master.ts';

export const METER_WINDOW = 1024;
/** Meters are told no more often. */
export const METER_MS = 50;

export const peakDbOf = (analyser: AnalyserNode): number => gainToMeterDb(peakOf(analyser));
export const rmsDbOf = (analyser: AnalyserNode): number => gainToMeterDb(rmsOf(analyser));

/** Peaks in dBFS. */
export type StereoLevels = { readonly left: number; readonly right: number };

export const silentLevels: StereoLevels = { left: QUIETEST_DB, right: QUIETEST_DB };
