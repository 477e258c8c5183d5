import { slugify } from '../../../shared/slug.ts';
import type { CompositeLayer } from '../model/layer.ts';
import type { LayerPart, SceneLayer } from './scene-layer.ts';

const frostedLayouts = ['glass', 'elegant-wedding', 'luxury-gold'];
const frostedShapes = ['rounded-rectangle', 'glass'];

/** How much a layer blurs what lies behind it, in pixels. */
export function glassRadius({ kind, effect, titleLayout = '', titleShape = '' }: CompositeLayer): number {
  const isTitle = kind === 'animated-title' || kind === 'lower-third';
  if (isTitle && (frostedLayouts.includes(slugify(titleLayout)) || frostedShapes.includes(slugify(titleShape))))
    return 14;
  return effect === 'glass' ? 8 : 0;
}

const patternedGrounds = ['particles', 'light-beams', 'imported'];

function isSoft({ content }: LayerPart): boolean {
  if (content.kind === 'live') return false;
  const { look } = content;
  return look.kind === 'light' || (look.kind === 'ground' && !patternedGrounds.includes(look.style));
}

/** Whether a blur would change these layers. It is dear without a graphics processor, and soft colours show none. */
export function hasDetail(layers: readonly SceneLayer[]): boolean {
  return layers.some(({ parts }) => !parts.every(isSoft));
}
