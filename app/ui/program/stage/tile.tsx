import { memo, useLayoutEffect, useRef, useSyncExternalStore } from 'react';
import { facesLoaded, onFacesLoaded } from '../looks/faces.ts';
import { imageCache } from '../looks/images.ts';
import { paintTile, tileReach } from '../looks/tile.ts';
import type { Painted } from '../scene/scene-layer.ts';
import css from './layer-view.module.css';

type TileProps = {
  readonly painted: Painted;
  readonly width: number;
  readonly height: number;
  readonly resolution: number;
};

/** Painted when the look changes, or when something arrives that it was painted without. */
export const Tile = memo(function Tile({ painted, width, height, resolution }: TileProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const faces = useSyncExternalStore(onFacesLoaded, facesLoaded);
  const images = useSyncExternalStore(imageCache.onArrival, imageCache.arrived);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a face or an image that has arrived changes the tile
  useLayoutEffect(() => {
    if (canvas.current) paintTile(canvas.current, painted, { width, height }, resolution, imageCache.find);
  }, [painted, width, height, resolution, faces, images]);
  const reach = tileReach(painted);
  const style = { left: -reach, top: -reach, width: width + 2 * reach, height: height + 2 * reach };
  return <canvas ref={canvas} className={css.tile} style={style} aria-hidden />;
});
