/*
 * Builds the state the program starts with, from the shared defaults and the starter layers. Draft
 * and program begin alike, with the same layers, length and master effects. The caller hands in
 * the time, which becomes the start of the running transport.
 */
import { defaultLiveBackground } from './live-background.ts';
import { defaultDockSizes } from './monitor-dock.ts';
import { defaultProgramState, type ProgramSlice } from './program-state.ts';
import { starterCompositeLayers } from './starter.ts';

/** Seconds. */
const LAYER_LOOP = 30;

export function initialProgram(now: number): ProgramSlice {
  // The cue and the effects go on under other names below, and `programBackground` isn't passed
  // on.
  const { cue, masterEffects, programBackground, ...switches } = defaultProgramState;
  // Copies run from 0 to 30, so each layer spans the whole loop.
  const layers = starterCompositeLayers.map((layer) => ({ ...layer, start: 0, duration: LAYER_LOOP }));
  return {
    ...switches,
    liveTabMode: 'playlist',
    liveCue: cue,
    liveSongLineOffset: 0,
    liveLinesPerScroll: 4,
    previewMasterEffects: masterEffects,
    programMasterEffects: masterEffects,
    liveBackgroundSelection: defaultLiveBackground,
    liveBackgroundCategory: 'Worship',
    cameraLooks: {},
    onProgramBackground: null,
    stageDisplay: true,
    dockSizes: defaultDockSizes,
    liveLayerDraftLayers: layers,
    liveLayerDuration: LAYER_LOOP,
    liveLayerProgramLayers: layers,
    liveLayerProgramDuration: LAYER_LOOP,
    liveLayerProgramCamera: '',
    liveLayerTransport: { playing: true, position: 0, startedAt: now },
    liveLayerPickerOpen: false,
    lastTake: null,
    isChosenAnew: false,
  };
}
