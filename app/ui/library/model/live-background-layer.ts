import type { CompositeLayer } from '../../program/model/layer.ts';
import { layerKindDefaults } from '../../program/model/layer-defaults.ts';
import type { ProceduralParams } from '../../program/model/procedural.ts';
import type { Cue } from '../../queue/model/cue.ts';
import type { ProceduralBackgroundPreset } from './procedural-backgrounds.ts';

/** A background that is simply there, for longer than anybody looks. */
export const standingBackground = {
  kind: 'background',
  enabled: true,
  start: 0,
  duration: 3600,
  opacity: 100,
} as const;

const effects: Readonly<Record<string, string>> = { Worship: 'God Rays', Space: 'Nebula' };

export function proceduralBackgroundLayer(
  preset: ProceduralBackgroundPreset,
  params: ProceduralParams,
): CompositeLayer {
  const { id, name, category, motif, shaderStyle } = preset;
  return {
    ...layerKindDefaults.background,
    ...standingBackground,
    id: 'live-program-background',
    name,
    content: `${category} / ${motif} / live program background`,
    backgroundStyle: 'procedural',
    color: params.color1,
    effect: effects[category] ?? 'Soft Glow',
    motion: 'ken-burns',
    proceduralCategory: category,
    proceduralMotif: motif,
    proceduralParams: params,
    proceduralPresetId: id,
    proceduralPresetName: name,
    proceduralShaderStyle: shaderStyle,
  };
}

export function videoBackgroundLayer({ name, url }: { readonly name: string; readonly url: string }): CompositeLayer {
  return {
    ...layerKindDefaults.video,
    ...standingBackground,
    id: 'live-program-video-background',
    name,
    content: name,
    importedSource: url,
    importedMediaType: 'video',
    videoTrimStart: 0,
  };
}

const isShownBackground = ({ kind, enabled }: CompositeLayer): boolean => kind === 'background' && enabled;

/** The layer with the background's picture. Its timing, motion, effect and grade stay its own. */
export function applyBackgroundToLayer(layer: CompositeLayer, background: CompositeLayer): CompositeLayer {
  if (!isShownBackground(layer)) return layer;
  const { videoTrimEnd, mediaSourceDuration, captureSourceId, captureLut, ...kept } = layer;
  return {
    ...kept,
    name: background.name,
    content: background.content,
    color: background.color,
    backgroundStyle: background.backgroundStyle,
    importedSource: background.importedSource,
    importedMediaType: background.importedMediaType,
    videoTrimStart: background.videoTrimStart,
    deviceId: background.deviceId,
    captureRemoval: background.captureRemoval,
    proceduralCategory: background.proceduralCategory,
    proceduralMotif: background.proceduralMotif,
    proceduralParams: background.proceduralParams,
    proceduralPresetId: background.proceduralPresetId,
    proceduralPresetName: background.proceduralPresetName,
    proceduralShaderStyle: background.proceduralShaderStyle,
  };
}

/** A composition without a background of its own gets this one beneath all its layers. */
export function applyBackgroundToCue(cue: Cue, background: CompositeLayer): Cue {
  const { composition } = cue;
  if (!composition) return cue;
  const layers = composition.layers.some(isShownBackground)
    ? composition.layers.map((layer) => applyBackgroundToLayer(layer, background))
    : [{ ...background, id: `remote-background-${cue.id}`, duration: composition.duration }, ...composition.layers];
  return { ...cue, composition: { ...composition, layers } };
}
