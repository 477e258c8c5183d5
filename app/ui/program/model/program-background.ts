/*
 * Turns the stored choice of background into the layer beneath Program and into a title.
 * `readLiveBackground` fills the gaps of a stored record before checking it;
 * `programBackgroundLayer` then has `chosenLayer` pick a video, a capture or a pattern. Presets
 * are looked up through `backgroundPreset` throughout, so an unknown id leads to the same one
 * everywhere.
 */
import { readAs } from '../../../shared/check.ts';
import { steady } from '../../../shared/keep.ts';
import { asRecord, isRecord } from '../../../shared/record.ts';
import {
  proceduralBackgroundLayer,
  standingBackground,
  videoBackgroundLayer,
} from '../../library/model/live-background-layer.ts';
import {
  type ProceduralBackgroundPreset,
  proceduralBackgroundPresets,
  proceduralShaderParams,
} from '../../library/model/procedural-backgrounds.ts';
import type { CompositeLayer } from './layer.ts';
import { layerKindDefaults } from './layer-defaults.ts';
import { isLiveBackground, type LiveBackgroundSelection } from './live-background.ts';

/** The first preset stands in for one that isn't known any more. */
export function backgroundPreset(id: unknown): ProceduralBackgroundPreset {
  const preset = proceduralBackgroundPresets.find((one) => one.id === id) ?? proceduralBackgroundPresets[0];
  // Reached only when the list is empty, since an unknown id has already taken the first preset.
  if (!preset) throw new Error('No moving backgrounds are shipped');
  return preset;
}

/** The stored choice, over the parameters that its preset comes with. */
export function readLiveBackground(stored: unknown): LiveBackgroundSelection | undefined {
  if (!isRecord(stored)) return undefined;
  const preset = backgroundPreset(stored.presetId);
  // The order lets stored values win: a stored `speed` of 2 stays, and an absent `color1` comes
  // from the preset.
  const params = { ...proceduralShaderParams(preset), ...asRecord(stored.params) };
  // Only an absent or null mode becomes `procedural`; an unknown one is left to the check.
  // `preset.id` replaces the stored id, so that name and parameters belong to the same preset.
  return readAs(isLiveBackground, { ...stored, mode: stored.mode ?? 'procedural', presetId: preset.id, params });
}

function chosenLayer(selection: LiveBackgroundSelection): CompositeLayer {
  const { mode, presetId, params, asset, deviceId, deviceLabel, removal } = selection;
  if (mode === 'user-video' && asset) return videoBackgroundLayer(asset);
  // Also catches `user-video` without an asset, so every selection yields a layer.
  if ((mode !== 'camera' && mode !== 'guest') || !deviceId) {
    return proceduralBackgroundLayer(backgroundPreset(presetId), params);
  }
  return {
    ...layerKindDefaults.background,
    ...standingBackground,
    id: 'live-program-camera-background',
    name: deviceLabel || 'Camera Feed',
    content: 'Camera Feed',
    backgroundStyle: 'solid',
    motion: 'none',
    effect: 'none',
    scale: 100,
    shadow: 0,
    deviceId,
    ...(removal && { captureRemoval: removal }),
  };
}

/** What lies behind everything on Program. */
export const programBackgroundLayer = steady(
  ({ liveBackgroundSelection: selection }: { readonly liveBackgroundSelection: LiveBackgroundSelection }) => {
    // The grade goes onto whichever layer was chosen, whereas `removal` reaches only a camera or a
    // guest.
    const { colorGrade } = selection;
    const layer = chosenLayer(selection);
    return colorGrade ? { ...layer, colorGrade } : layer;
  },
);

/** What the choice is called. */
export function backgroundTitle({ mode, deviceLabel, asset, presetId }: LiveBackgroundSelection): string {
  if (mode === 'guest') return deviceLabel || 'Guest background';
  if (mode === 'camera') return deviceLabel || 'Camera Feed';
  // Without its asset, a `user-video` bears the preset's name, because `chosenLayer` draws that
  // pattern for it.
  return mode === 'user-video' && asset ? asset.name : backgroundPreset(presetId).name;
}
