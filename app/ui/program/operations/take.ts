import { sameContent } from '../../../shared/keep.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { activeCues, selectedCue } from '../../queue/model/playlists.ts';
import type { Operation } from '../../shell/operation.ts';
import {
  LAYER_BACKGROUND_ID,
  layerPreviewCue,
  layerProgramCue,
  type Production,
  preparedCue,
} from '../model/derived.ts';
import { fitLayerToDuration } from '../model/fit-layer.ts';
import { cueOnAir } from '../model/on-air.ts';
import { programBackgroundLayer } from '../model/program-background.ts';
import type { LiveMode, ProgramSlice, Take } from '../model/program-state.ts';
import { type Anew, retimeLayersOnTake } from '../model/retime.ts';

/** A lookup that takes longer keeps nobody from taking what Preview shows. */
const LOOKUP_MS = 2000;

/**
 * Puts what Preview shows on Program. What is on air already changes nothing: a double press or a repeating note must not
 * undo a fade to black. Whoever meant to is told how. `anew`: the operator wants it from its beginning, also when it is
 * on air. The outcome holds a state when Program changed. A song comes whole; its offset tells the page.
 */
export const takeToProgram: Operation<[cue: Cue, mode: LiveMode, lineOffset: number, anew?: boolean]> = (
  state,
  { now },
  cue,
  mode,
  lineOffset,
  anew = false,
) => {
  const { program } = state;
  const take = takeOf(state, cue, mode, lineOffset);
  if (!anew && sameContent(program.lastTake, take)) return { say: whyUnseen(program) };
  // After a start, Program may be last Sunday’s, whose countdown is over; or a page was loaded anew in mid-film.
  const again = anew ? 'all' : program.lastTake ? undefined : 'ended';
  return {
    state: {
      ...state,
      program: {
        ...program,
        ...(mode === 'layer' ? takenLayers(state, cue, now, again) : cueOnAir(state, cue, now, lineOffset, again)),
        programMasterEffects: program.previewMasterEffects,
        blackout: false,
        graphicsCleared: false,
        lastTake: take,
        isChosenAnew: false,
      },
    },
    say: mode === 'layer' ? 'Layer preview is now on Program' : `${cue.title} is now live`,
  };
};

function whyUnseen({ blackout, graphicsCleared }: ProgramSlice): string | undefined {
  if (blackout) return 'On Program already, behind the fade to black. Press FTB to show it';
  return graphicsCleared ? 'On Program already, but cleared. Press CLR to show it' : undefined;
}

/** All that the audience would see by it. */
const takeOf = ({ program, queue }: Production, cue: Cue, mode: LiveMode, lineOffset: number): Take => ({
  mode,
  cue,
  lineOffset,
  linesPerScroll: queue.linesPerScroll,
  masterEffects: program.previewMasterEffects,
  programBackground: programBackgroundLayer(program),
  textFormat: program.textFormat,
});

function takenLayers(production: Production, cue: Cue, now: number, anew?: Anew): Partial<ProgramSlice> {
  const { program } = production;
  const onAir = { ...layerProgramCue(production), id: cue.id };
  const layers = retimeLayersOnTake(cue, onAir, now, anew).composition?.layers ?? [];
  return {
    liveLayerProgramLayers: layers
      .filter((layer) => layer.id !== LAYER_BACKGROUND_ID)
      .map((layer) => fitLayerToDuration(layer, program.liveLayerDuration)),
    liveLayerProgramDuration: program.liveLayerDuration,
    liveLayerProgramCamera: production.compositor.activeDeviceId,
  };
}

/** Takes the cue in Preview, a song at its page. What an empty playlist shows there is meant for the operator alone. */
const takePreviewCue: Operation = (state, moment) => {
  const cue = preparedCue(state);
  if (activeCues(state.queue).length === 0) return { say: cue.title };
  return takeToProgram(state, moment, cue, 'playlist', lineOf(state, cue), state.program.isChosenAnew);
};

const lineOf = ({ queue }: Production, { type }: Cue): number => (type === 'song' ? queue.selectedSongLineOffset : 0);

/** Whether Program has what Preview shows already, so that TAKE would change nothing. */
export function isPreviewTaken(production: Production): boolean {
  const { liveTabMode: mode, lastTake, isChosenAnew } = production.program;
  if (mode === 'layer') return sameContent(lastTake, takeOf(production, layerPreviewCue(production), mode, 0));
  const cue = preparedCue(production);
  return !isChosenAnew && sameContent(lastTake, takeOf(production, cue, mode, lineOf(production, cue)));
}

/** TAKE. */
export const takeSelected: Operation = (state, moment) => {
  if (state.program.liveTabMode === 'layer') return takeToProgram(state, moment, layerPreviewCue(state), 'layer', 0);
  const { awaited, selectedCueId } = state.queue;
  // Whoever has just asked for a passage means that one, not the cue that still stands in Preview.
  if (awaited?.previewIds.includes(selectedCueId) && moment.now - awaited.askedAt < LOOKUP_MS) {
    return { say: `Looking up ${awaited.title}. Press TAKE again once it is in Preview` };
  }
  return takePreviewCue(state, moment);
};

/** Takes any cue of the running order, and lets Preview follow to it. */
export const takeCue: Operation<[cue: Cue]> = (state, moment, cue) => {
  if (cue.id === selectedCue(state.queue).id) return takePreviewCue(state, moment);
  const outcome = takeToProgram(state, moment, cue, 'playlist', 0);
  if (!outcome.state) return outcome;
  const queue = { ...outcome.state.queue, selectedCueId: cue.id, selectedSongLineOffset: 0 };
  return { ...outcome, state: { ...outcome.state, queue } };
};
