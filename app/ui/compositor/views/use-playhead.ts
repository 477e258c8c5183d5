import { useEngine } from '../../shell/use-engine.ts';
import { useSignal } from '../../shell/use-signal.ts';
import { compositionClock } from '../engine/composition-clock.ts';

/** Seconds. Whoever asks is drawn thirty times a second: ask in the smallest view that shows it. */
export const usePlayhead = (): number => useSignal(useEngine(compositionClock).playhead);
