import { peakOf, rmsOf } from '../../audio/analyser-level.ts';
import { gainToMeterDb } from '../model/master.ts';

export const METER_WINDOW = 1024;
/** Meters are told no more often. */
export const METER_MS = 50;

export const peakDbOf = (analyser: AnalyserNode): number => gainToMeterDb(peakOf(analyser));
export const rmsDbOf = (analyser: AnalyserNode): number => gainToMeterDb(rmsOf(analyser));
