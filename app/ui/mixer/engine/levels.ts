import { peakOf } from '../../audio/analyser-level.ts';
import { gainToMeterDb, QUIETEST_DB } from '../model/master.ts';

/** Meters are told no more often. */
export const METER_MS = 50;

export const peakDbOf = (analyser: AnalyserNode): number => gainToMeterDb(peakOf(analyser));

/** Peaks in dBFS. */
export type StereoLevels = { readonly left: number; readonly right: number };

export const silentLevels: StereoLevels = { left: QUIETEST_DB, right: QUIETEST_DB };
