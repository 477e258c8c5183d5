import type { Cue } from '../../queue/model/cue.ts';
import type { Production } from './derived.ts';
import type { ProgramSlice } from './program-state.ts';
import { type Anew, retimeLayersOnTake } from './retime.ts';

type OnAir = Pick<ProgramSlice, 'liveCue' | 'liveSongLineOffset' | 'liveLinesPerScroll'>;

/**
 * The one way for a cue to Program, by TAKE or without one. Whatever the cue leaves open is settled here, so that no
 * choice for the next cue reaches this one.
 */
export function cueOnAir(
  { program, queue }: Pick<Production, 'program' | 'queue'>,
  cue: Cue,
  now: number,
  lineOffset = 0,
  anew?: Anew,
): OnAir {
  return {
    liveCue: retimeLayersOnTake(cue, program.liveCue, now, anew),
    liveSongLineOffset: lineOffset,
    liveLinesPerScroll: queue.linesPerScroll,
  };
}

/** All that the audience sees comes from these, and nothing of what is being prepared. */
const onScreens = [
  'liveTabMode',
  'liveCue',
  'liveSongLineOffset',
  'liveLinesPerScroll',
  'programMasterEffects',
  'streamClean',
  'blackout',
  'graphicsCleared',
  'textFormat',
  'stageDisplay',
  'liveLayerProgramLayers',
  'liveLayerProgramDuration',
  'liveLayerProgramCamera',
  'liveLayerTransport',
] as const satisfies readonly (keyof ProgramSlice)[];

/** What somebody has prepared, beneath the Program that stands on the screens already. */
export const withScreensOf = (own: ProgramSlice, running: ProgramSlice): ProgramSlice => ({
  ...own,
  ...Object.fromEntries(onScreens.map((field) => [field, running[field]])),
});
