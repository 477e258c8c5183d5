import { memo, useLayoutEffect, useRef, useSyncExternalStore } from 'react';
import { names } from '../../kit/names.ts';
import { facesLoaded, onFacesLoaded } from '../looks/faces.ts';
import { imageCache } from '../looks/images.ts';
import { paintTile } from '../looks/tile.ts';
import { wordsOf } from '../scene/look-words.ts';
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
    if (!canvas.current || resolution === 0) return;
    const place = paintTile(canvas.current, painted, { width, height }, resolution, imageCache.find);
    Object.assign(canvas.current.style, {
      left: `${place.x}px`,
      top: `${place.y}px`,
      width: `${place.width}px`,
      height: `${place.height}px`,
    });
  }, [painted, width, height, resolution, faces, images]);
  const words = wordsOf(painted.look);
  // Soft colours need no smoothing, which over the whole picture takes half of the time.
  const className = names(css.tile, painted.look.kind === 'ground' && css.ground);
  return (
    <canvas
      ref={canvas}
      className={className}
      {...(words ? { role: 'img', 'aria-label': words } : { 'aria-hidden': true })}
    />
  );
});
