import { memo, useLayoutEffect, useRef, useSyncExternalStore } from 'react';
import { names } from '../../kit/names.ts';
import { arrivals } from '../looks/arrivals.ts';
import { isOpaque, needsSmoothing } from '../looks/tile.ts';
import { tileOf } from '../looks/tile-store.ts';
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
  const arrived = useSyncExternalStore(arrivals.subscribe, arrivals.get);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has arrived changes the tile
  useLayoutEffect(() => {
    if (!canvas.current || resolution === 0) return;
    const { image, place } = tileOf(painted, { width, height }, resolution);
    Object.assign(canvas.current, { width: image.width, height: image.height });
    canvas.current.getContext('2d', { alpha: !isOpaque(painted) })?.drawImage(image, 0, 0);
    Object.assign(canvas.current.style, {
      left: `${place.x}px`,
      top: `${place.y}px`,
      width: `${place.width}px`,
      height: `${place.height}px`,
    });
  }, [painted, width, height, resolution, arrived]);
  const words = wordsOf(painted.look);
  const className = names(css.tile, !needsSmoothing(painted.look, { width, height }) && css.soft);
  return (
    <canvas
      ref={canvas}
      className={className}
      {...(words ? { role: 'img', 'aria-label': words } : { 'aria-hidden': true })}
    />
  );
});
