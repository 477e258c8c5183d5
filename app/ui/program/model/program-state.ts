import type { Cue } from '../../queue/model/cue.ts';
import type { CompositionTransport } from './composition.ts';
import type { MasterEffects } from './effects.ts';
import type { CompositeLayer } from './layer.ts';
import type { TextFormat } from './text-format.ts';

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

/** The operator's side of Program: what is live, what the next TAKE would add, and the switches over it. */
export type ProgramSlice = {
  readonly liveTabMode: 'playlist' | 'layer';
  readonly liveCue: Cue;
  readonly liveSongLineOffset: number;
  readonly previewMasterEffects: MasterEffects;
  readonly programMasterEffects: MasterEffects;
  readonly streamClean: boolean;
  readonly blackout: boolean;
  readonly graphicsCleared: boolean;
  readonly textFormat: TextFormat;
  readonly programBackground: CompositeLayer | null;
  readonly liveLayerDraftLayers: readonly CompositeLayer[];
  /** Seconds. */
  readonly liveLayerDuration: number;
  readonly liveLayerProgramLayers: readonly CompositeLayer[];
  readonly liveLayerProgramDuration: number;
  readonly liveLayerTransport: CompositionTransport;
  /** What the last applied TAKE was made of; empty when the next one must go through. */
  readonly takeKey: string;
};
