import { memo, useContext, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react';
import { facesLoaded, onFacesLoaded } from '../looks/faces.ts';
import { imageCache } from '../looks/images.ts';
import { PicturePainter } from '../paint/picture-painter.ts';
import { picture } from '../scene/placement.ts';
import type { SceneLayer } from '../scene/scene-layer.ts';
import css from './layer-view.module.css';
import { LayerView } from './layer-view.tsx';
import { PictureContext } from './picture-context.ts';
import { useKept } from './use-kept.ts';

/** It shows no live picture, and needs nothing of what lies behind it. */
const standsAlone = ({ parts, blend, glass }: SceneLayer): boolean =>
  blend === 'normal' && !glass && parts.every(({ content }) => content.kind === 'painted');

/** A canvas is painted anew when one of its layers moves: with few on each, most rest. */
const MOST_TOGETHER = 7;

type Group = readonly [SceneLayer, ...SceneLayer[]];

function groupsOf(scene: readonly SceneLayer[]): readonly Group[] {
  const groups: [SceneLayer, ...SceneLayer[]][] = [];
  for (const layer of scene) {
    const last = groups.at(-1);
    if (last && last.length < MOST_TOGETHER && standsAlone(last[0]) && standsAlone(layer)) last.push(layer);
    else groups.push([layer]);
  }
  return groups;
}

/**
 * Many layers on a small stage. The browser sorts the canvases of a page anew with each frame, at a cost that grows with
 * the square of their number, and every spark of an effect is one. So neighbours share a canvas here.
 */
export function CrowdedLayers({ scene }: { readonly scene: readonly SceneLayer[] }) {
  return useKept(() => groupsOf(scene)).map((group) => {
    const [first] = group;
    return standsAlone(first) ? (
      <SharedCanvas key={first.id} layers={group} />
    ) : (
      <LayerView key={first.id} layer={first} />
    );
  });
}

const SharedCanvas = memo(function SharedCanvas({ layers }: { readonly layers: readonly SceneLayer[] }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [painter] = useState(() => new PicturePainter(() => undefined));
  const { pixels } = useContext(PictureContext);
  const faces = useSyncExternalStore(onFacesLoaded, facesLoaded);
  const images = useSyncExternalStore(imageCache.onArrival, imageCache.arrived);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another size, a face or an image changes the painting
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (context) painter.paint(context, layers, 'transparent');
  }, [painter, layers, pixels, faces, images]);
  const [width, height] = [Math.round(picture.width * pixels), Math.round(picture.height * pixels)];
  return <canvas ref={canvas} className={css.live} width={width} height={height} />;
});
