import { sameContent, steady } from '../../../shared/keep.ts';
import { applyBackgroundToCue } from '../../library/model/live-background-layer.ts';
import { type Cue, cueAccentColors } from '../../queue/model/cue.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import type { QueueState } from '../../queue/model/queue-state.ts';
import { songPage } from '../../queue/model/song-lines.ts';
import type { CompositeLayer } from './layer.ts';
import { programBackgroundLayer } from './program-background.ts';
import type { ProgramSlice, ProgramState } from './program-state.ts';

/** The slices that Preview and Program are made of. */
export type Production = {
  readonly queue: QueueState;
  readonly program: ProgramSlice;
  readonly compositor: { readonly activeDeviceId: string };
};

/** The program background as it lies under the live layers. It is no layer of the operator's. */
export const LAYER_BACKGROUND_ID = 'live-layer-mode-background';

const PREVIEW_STACK = 'Live Layer Preview';
const PROGRAM_STACK = 'Live Layer Program';

type LayerStack = {
  readonly id: string;
  readonly label: string;
  readonly title: string;
  readonly content: string;
  readonly accent: string;
  readonly name: string;
  readonly layers: readonly CompositeLayer[];
  /** Seconds. */
  readonly duration: number;
  /** Of layers that name none. */
  readonly camera: string;
};

function layerCue(program: ProgramSlice, stack: LayerStack): Cue {
  const { id, label, title, content, accent, name, layers, duration, camera } = stack;
  const background = {
    ...programBackgroundLayer(program),
    id: LAYER_BACKGROUND_ID,
    name: 'Program Background',
    enabled: true,
    start: 0,
    duration,
  };
  return {
    id,
    label,
    type: 'media',
    title,
    reference: `${layers.filter((layer) => layer.enabled).length} layers / ${duration}s loop`,
    content,
    accent,
    composition: {
      name,
      layers: [background, ...layers],
      duration,
      loop: true,
      transport: program.liveLayerTransport,
      activeDeviceId: camera,
    },
  };
}

/** The live layers as they are being prepared. */
export function layerPreviewCue({ program, compositor }: Production): Cue {
  return layerCue(program, {
    id: 'live-layer-preview-cue',
    label: 'LYR',
    title: 'Layer Mode Preview',
    content: 'Live layer preview',
    accent: cueAccentColors.media,
    name: PREVIEW_STACK,
    layers: program.liveLayerDraftLayers,
    duration: program.liveLayerDuration,
    camera: compositor.activeDeviceId,
  });
}

/** The live layers that the last TAKE put on Program. */
export function layerProgramCue({ program }: Pick<Production, 'program'>): Cue {
  return layerCue(program, {
    id: 'live-layer-program-cue',
    label: 'PGM',
    title: 'Layer Mode Program',
    content: 'Live layer program',
    accent: cueAccentColors.song,
    name: PROGRAM_STACK,
    layers: program.liveLayerProgramLayers,
    duration: program.liveLayerProgramDuration,
    camera: program.liveLayerProgramCamera,
  });
}

/** Whether a cue is the live layers, in Preview or on Program. */
export function isLayerStack({ composition }: Cue): boolean {
  return composition?.name === PREVIEW_STACK || composition?.name === PROGRAM_STACK;
}

/** The selected cue as TAKE would find it: a song with all its lines. */
export function preparedCue({ queue, program }: Pick<Production, 'queue' | 'program'>): Cue {
  const cue = selectedCue(queue);
  const isMarked = sameContent(program.onProgramBackground, cue.composition);
  return isMarked ? applyBackgroundToCue(cue, programBackgroundLayer(program)) : cue;
}

/** The cue as the Preview monitor shows it: one page of a song. */
export const previewCue = steady((production: Production): Cue => {
  const { queue, program } = production;
  if (program.liveTabMode === 'layer') return layerPreviewCue(production);
  return songPage(preparedCue(production), queue.selectedSongLineOffset, queue.linesPerScroll);
});

/** What the next TAKE brings. It ends FTB and CLR, so neither darkens Preview. */
export const previewState = steady(
  (production: Production): ProgramState => ({
    ...programState(production),
    cue: previewCue(production),
    masterEffects: production.program.previewMasterEffects,
    blackout: false,
    graphicsCleared: false,
  }),
);

/** The cue on Program with the page that the audience reads, whatever length pages have by now. */
export function programPage({ liveCue, liveSongLineOffset, liveLinesPerScroll }: ProgramSlice): Cue {
  return songPage(liveCue, liveSongLineOffset, liveLinesPerScroll);
}

/** What the audience sees. Nothing that belongs to Preview or to the next TAKE reaches it. */
export const programCue = steady((production: Pick<Production, 'program'>): Cue => {
  const { program } = production;
  if (program.liveTabMode === 'layer') return layerProgramCue(production);
  return programPage(program);
});

export const programState = steady((production: Pick<Production, 'program'>): ProgramState => {
  const { programMasterEffects, streamClean, blackout, graphicsCleared, textFormat } = production.program;
  return {
    cue: programCue(production),
    masterEffects: programMasterEffects,
    streamClean,
    blackout,
    graphicsCleared,
    textFormat,
    programBackground: programBackgroundLayer(production.program),
  };
});
