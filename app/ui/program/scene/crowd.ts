import type { CompositeLayer } from '../model/layer.ts';
import { PARTICLES } from './effects.ts';
import type { Picture } from './picture.ts';
import type { LayerPart, SceneLayer } from './scene-layer.ts';

/** Without a graphics processor a page places four layers with each frame of an output, and six with every third. */
const MOST_LAYERS = 4;
/** Pictures and sparks. Beyond this many the work of a page grows with their square. */
const MOST_PARTS = 48;

/** Given the number of parts of each layer. */
const areFew = (parts: readonly number[]): boolean =>
  parts.length <= MOST_LAYERS && parts.reduce((sum, count) => sum + count, 0) <= MOST_PARTS;

/** Whether layers are better painted together. It doesn't ask which of them show now, so it holds while they play. */
function isCrowd(layers: readonly CompositeLayer[]): boolean {
  return !areFew(layers.filter(({ enabled }) => enabled).map(({ effect }) => 1 + (effect === 'none' ? 0 : PARTICLES)));
}

/** A picture shared out between the page and one canvas over it. */
export type SharedOut = {
  readonly placed: Picture;
  /** Nothing where the layers are few. */
  readonly painted?: Picture;
};

/**
 * Of a crowd the page keeps what moves by itself: videos, cameras and patterns. Where little lies behind those and nothing
 * mixes with them, it shows them too. Painted, each of their frames takes ten milliseconds, and a camera lags.
 */
export function shareOut(picture: Picture, stored: readonly CompositeLayer[]): SharedOut {
  if (!isCrowd(stored)) return { placed: picture };
  const layers = picture.filter((part) => part.kind === 'layer');
  const front = 1 + layers.findLastIndex(({ parts }) => parts.some(isLive));
  const [behind, before] = [layers.slice(0, front), layers.slice(front)];
  const mixes = before.some(({ blend, glass }) => blend !== 'normal' || glass);
  if (front === 0 || mixes || !areFew(behind.map(({ parts }) => parts.length))) {
    return { placed: behind.flatMap(onlyLive), painted: picture };
  }
  return { placed: [{ kind: 'dark' }, ...behind], painted: before };
}

export const isLive = ({ content }: LayerPart): boolean => content.kind === 'live';

function onlyLive(layer: SceneLayer): readonly SceneLayer[] {
  const parts = layer.parts.filter(isLive);
  return parts.length > 0 ? [{ ...layer, glass: null, parts }] : [];
}
