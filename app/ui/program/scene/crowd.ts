import type { CompositeLayer } from '../model/layer.ts';
import { PARTICLES } from './effects.ts';
import type { Picture } from './picture.ts';
import type { LayerPart, SceneLayer } from './scene-layer.ts';

/** Pictures and sparks. A page places this many quickest each by itself; beyond, its work grows with their square. */
const MOST_PLACED = 48;

/** Whether layers are better painted together. It doesn't ask which of them show now, so it holds while they play. */
function isCrowd(layers: readonly CompositeLayer[]): boolean {
  const parts = layers.map(({ enabled, effect }) => (enabled ? 1 + (effect === 'none' ? 0 : PARTICLES) : 0));
  return parts.reduce((sum, count) => sum + count, 0) > MOST_PLACED;
}

/** A picture shared out between the page and one canvas over it. */
export type SharedOut = {
  readonly placed: Picture;
  /** Nothing where the layers are few. */
  readonly painted?: Picture;
};

/**
 * Of a crowd the page keeps only what moves by itself: videos, cameras and patterns. Where those lie at the back and
 * nothing mixes with them, it shows them too, and spares the painter ten milliseconds for each of their frames.
 */
export function shareOut(picture: Picture, stored: readonly CompositeLayer[]): SharedOut {
  if (!isCrowd(stored)) return { placed: picture };
  const layers = picture.filter((part) => part.kind === 'layer');
  const live = withOnly(layers, isLive);
  const parts = layers.flatMap((layer) => layer.parts);
  const liveAtBack = parts.findLastIndex(isLive) === live.length - 1;
  if (live.length === 0 || !liveAtBack || layers.some(({ blend, glass }) => blend !== 'normal' || glass)) {
    return { placed: live, painted: picture };
  }
  return { placed: [{ kind: 'dark' }, ...live], painted: withOnly(layers, (part) => !isLive(part)) };
}

export const isLive = ({ content }: LayerPart): boolean => content.kind === 'live';

function withOnly(layers: readonly SceneLayer[], isWanted: (part: LayerPart) => boolean): readonly SceneLayer[] {
  return layers
    .map((layer) =>
      layer.parts.every(isWanted) && !layer.glass
        ? layer
        : { ...layer, glass: null, parts: layer.parts.filter(isWanted) },
    )
    .filter(({ parts }) => parts.length > 0);
}
