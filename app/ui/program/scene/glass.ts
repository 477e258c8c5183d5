import { backgroundStyles } from '../model/background-styles.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { isTitleKind } from '../model/layer-kinds.ts';
import { titleLayoutTraits, titleShapeOf } from '../model/title-looks.ts';
import type { LayerPart, SceneLayer } from './scene-layer.ts';

/** How much a layer blurs what lies behind it, in pixels. */
export function glassRadius({ kind, effect, titleLayout, titleShape }: CompositeLayer): number {
  const isFrosted = (): boolean =>
    titleLayoutTraits(titleLayout).frosted === true || titleShapeOf(titleShape) === 'Rounded Rectangle';
  if (isTitleKind(kind) && isFrosted()) return 14;
  return effect === 'glass' ? 8 : 0;
}

function isSoft({ content }: LayerPart): boolean {
  if (content.kind === 'live') return false;
  const { look } = content;
  return look.kind === 'light' || (look.kind === 'ground' && !backgroundStyles[look.style].detailed);
}

/** Whether a blur would change these layers. It is dear without a graphics processor, and soft colours show none. */
export function hasDetail(layers: readonly SceneLayer[]): boolean {
  return layers.some(({ parts }) => !parts.every(isSoft));
}
