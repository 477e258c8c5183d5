import type { CompositeLayer } from '../model/layer.ts';
import { PARTICLES } from './effects.ts';
import type { Picture } from './picture.ts';
import type { SceneLayer } from './scene-layer.ts';

/** Pictures and sparks. A page places this many quickest each by itself; beyond, its work grows with their square. */
const MOST_PLACED = 48;

/** Whether layers are better painted together. It doesn't ask which of them show now, so it holds while they play. */
export function isCrowd(layers: readonly CompositeLayer[]): boolean {
  const parts = layers.map(({ enabled, effect }) => (enabled ? 1 + (effect === 'none' ? 0 : PARTICLES) : 0));
  return parts.reduce((sum, count) => sum + count, 0) > MOST_PLACED;
}

/** Only what moves by itself: the videos, cameras and patterns that a painter needs to be played for it. */
export function liveLayers(picture: Picture): readonly SceneLayer[] {
  return picture.flatMap((layer) => {
    if (layer.kind !== 'layer') return [];
    const parts = layer.parts.filter(({ content }) => content.kind === 'live');
    return parts.length > 0 ? { ...layer, glass: null, parts } : [];
  });
}
