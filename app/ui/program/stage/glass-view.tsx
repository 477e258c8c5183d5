import { type CSSProperties, memo, useSyncExternalStore } from 'react';
import { facesLoaded, onFacesLoaded } from '../looks/faces.ts';
import { glassOutline } from '../looks/glass.ts';
import { boundsOf } from '../model/layer-media.ts';
import type { Glass } from '../scene/scene-layer.ts';
import css from './layer-view.module.css';

/** Blurs what lies behind it. No larger than it has to be: the page blurs all of its box with every frame. */
export const GlassView = memo(function GlassView({ glass }: { readonly glass: Glass }) {
  useSyncExternalStore(onFacesLoaded, facesLoaded);
  const outline = glassOutline(glass);
  const { x: left, y: top, width, height } = boundsOf(outline);
  const style: CSSProperties = {
    left,
    top,
    width,
    height,
    opacity: glass.opacity,
    backdropFilter: `blur(${glass.radius}px)`,
    clipPath: `polygon(${outline.map(([x, y]) => `${(x - left).toFixed(1)}px ${(y - top).toFixed(1)}px`).join()})`,
  };
  return <div className={css.part} style={style} />;
});
