import { clamp } from '../../../shared/clamp.ts';
import type { Cue } from '../../queue/model/cue.ts';
import type { CompositeLayer } from './layer.ts';
import { hasClock, layerTraits } from './layer-kinds.ts';
import { hasImportedImage, hasImportedVideo } from './layer-media.ts';
import type { ProgramState } from './program-state.ts';

/** Whether a preview may load an address: from the service, from the web in safe form, or a picture that it holds. */
export function isSafeMediaUrl(url: string): boolean {
  return /^(blob:|https:\/\/|\/(?!\/)|data:image\/(png|jpeg|webp|gif);base64,)/.test(url);
}

/** Seconds. */
const LONGEST = 3600;

export function clampFrameTime(time: number, duration: number): number {
  const limit = Number.isFinite(duration) ? clamp(duration, 0, LONGEST) : 0;
  return Number.isFinite(time) ? clamp(time, 0, limit) : 0;
}

export function compositionPreviewNote(backgroundOnly: boolean, hasStaticFrame: boolean): string {
  if (backgroundOnly) return 'Background-only feed';
  return hasStaticFrame ? 'Static frame available' : 'Composition preview unavailable';
}

const MOST_LAYERS = 128;

const isStill = (layer: CompositeLayer, isSafe: (url: string) => boolean): boolean => {
  const { kind, importedSource } = layer;
  const media = importedSource ? hasImportedImage(layer) && isSafe(importedSource) : kind !== 'image';
  const moves = layer.motion !== 'none' || layer.effect !== 'none' || Boolean(layer.keyframes?.length);
  const runs = hasClock(layer) || layerTraits[kind].picture === 'moving';
  return !runs && media && !moves && !layer.deviceId && !layer.proceduralParams;
};

/** The layers of a composition that can be shown without playing anything; nothing when one of them can't. */
export function staticCompositionLayers(
  layers: readonly CompositeLayer[],
  isSafe: (url: string) => boolean = isSafeMediaUrl,
): readonly CompositeLayer[] | undefined {
  const shown = layers.filter(({ enabled }) => enabled);
  const all = layers.length <= MOST_LAYERS && shown.length > 0 && shown.every((layer) => isStill(layer, isSafe));
  return all ? shown : undefined;
}

export type InspectionMedia = { readonly source: string; readonly name: string; readonly type: 'image' | 'video' };

/** The first picture or film in a cue, for a look at it before it goes out. */
export function cueInspectionMedia(
  cue: Cue,
  background?: CompositeLayer | null,
  backgroundOnly = false,
): InspectionMedia | undefined {
  const layers = [...(cue.composition?.layers ?? []), ...(background ? [background] : [])];
  const layer = layers.find(
    ({ enabled, importedSource, kind, importedMediaType }) =>
      enabled &&
      Boolean(importedSource) &&
      kind !== 'video-feed' &&
      (!backgroundOnly || kind === 'background') &&
      (kind === 'image' || kind === 'video' || importedMediaType !== undefined),
  );
  if (!layer?.importedSource) return undefined;
  const isVideo = layer.kind === 'video' || layer.importedMediaType === 'video';
  return { source: layer.importedSource, name: layer.name, type: isVideo ? 'video' : 'image' };
}

/** What an output shows, as a picture that starts no camera and plays nothing; nothing when that can't be. */
export function stillOutput(state: ProgramState, time = 0): ProgramState | undefined {
  const { blackout, streamClean, graphicsCleared, cue, programBackground } = state;
  if (blackout) return undefined;
  if (!cue.composition) {
    const plays = programBackground && (programBackground.deviceId || hasImportedVideo(programBackground));
    return plays ? undefined : state;
  }
  if (streamClean || graphicsCleared) return undefined;
  const layers = staticCompositionLayers(cue.composition.layers);
  if (!layers) return undefined;
  const transport = { playing: false, position: time, startedAt: 0 };
  return { ...state, cue: { ...cue, composition: { ...cue.composition, layers, transport } } };
}
