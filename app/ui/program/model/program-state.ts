import { isFlag, isNullOr, isRecordOf } from '../../../shared/check.ts';
import { type Cue, isCue } from '../../queue/model/cue.ts';
import { starterPsalm } from '../../queue/model/starter.ts';
import type { Composition, CompositionTransport } from './composition.ts';
import { defaultMasterEffects, isMasterEffects, type MasterEffects } from './effects.ts';
import type { CompositeLayer } from './layer.ts';
import { isLayer } from './layer-check.ts';
import type { CameraLook, LiveBackgroundSelection } from './live-background.ts';
import type { DockSizes } from './monitor-dock.ts';
import { defaultTextFormat, isTextFormat, type TextFormat } from './text-format.ts';

/** What the audience sees: the one record that outputs, receivers and the stream draw. */
export type ProgramState = {
  /** A song cue carries only the page of lines that is shown. */
  readonly cue: Cue;
  readonly masterEffects: MasterEffects;
  readonly streamClean: boolean;
  readonly blackout: boolean;
  readonly graphicsCleared: boolean;
  readonly textFormat: TextFormat;
  readonly programBackground: CompositeLayer | null;
};

export const isProgramState = isRecordOf<ProgramState>({
  cue: isCue,
  masterEffects: isMasterEffects,
  streamClean: isFlag,
  blackout: isFlag,
  graphicsCleared: isFlag,
  textFormat: isTextFormat,
  programBackground: isNullOr(isLayer),
});

/** What an output shows before it has heard anything. */
export const defaultProgramState: ProgramState = {
  cue: starterPsalm,
  masterEffects: defaultMasterEffects,
  streamClean: false,
  blackout: false,
  graphicsCleared: false,
  textFormat: defaultTextFormat,
  programBackground: null,
};

/** `playlist`: one cue at a time. `layer`: a stack of layers that loops. */
export type LiveMode = 'playlist' | 'layer';

/** All that decides what a TAKE puts on Program, as Preview would bring it now: the same again does nothing. */
export type Take = {
  readonly mode: LiveMode;
  readonly cue: Cue;
  readonly lineOffset: number;
  readonly linesPerScroll: number;
  readonly masterEffects: MasterEffects;
  readonly programBackground: CompositeLayer | null;
  readonly textFormat: TextFormat;
};

/** The operator's side of Program: what is live, what the next TAKE would add, and the switches over it. */
export type ProgramSlice = {
  readonly liveTabMode: LiveMode;
  /** A song stands here with all its lines. */
  readonly liveCue: Cue;
  readonly liveSongLineOffset: number;
  /** How long pages were when this one came on. */
  readonly liveLinesPerScroll: number;
  readonly previewMasterEffects: MasterEffects;
  readonly programMasterEffects: MasterEffects;
  readonly streamClean: boolean;
  readonly blackout: boolean;
  readonly graphicsCleared: boolean;
  readonly textFormat: TextFormat;
  /** What the operator chose as background, and the category that its picker shows. */
  readonly liveBackgroundSelection: LiveBackgroundSelection;
  readonly liveBackgroundCategory: string;
  /** By device: a green wall must not come back without its key. */
  readonly cameraLooks: Readonly<Record<string, CameraLook>>;
  /** A cue's composition that Preview shows with the program background in place of its own, until it is edited. */
  readonly onProgramBackground: Composition | null;
  /** Off: outputs with the stage feed are black. */
  readonly stageDisplay: boolean;
  readonly dockSizes: DockSizes;
  readonly liveLayerDraftLayers: readonly CompositeLayer[];
  /** Seconds. */
  readonly liveLayerDuration: number;
  readonly liveLayerProgramLayers: readonly CompositeLayer[];
  readonly liveLayerProgramDuration: number;
  /** The camera of those layers that name none, as TAKE found it. */
  readonly liveLayerProgramCamera: string;
  readonly liveLayerTransport: CompositionTransport;
  readonly liveLayerPickerOpen: boolean;
  /** `null`: the next TAKE goes through in any case. */
  readonly lastTake: Take | null;
  /** The cue in Preview was chosen since the last TAKE: the next one begins it anew, though it may be on air already. */
  readonly isChosenAnew: boolean;
};
