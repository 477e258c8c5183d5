/*
 * Covers the stage with a canvas on which MasterPainter paints the picture with its master
 * effects, once for each frame while it is seen. The canvas may stay hidden until the painter
 * reports its first copy, so that switching effects on doesn't blank a stage that was in sight.
 */
import { useContext, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { needsMasterPass } from '../../video/model/master-effects.ts';
import { framesOf } from '../media/frames.ts';
import { livePictures } from '../media/live-pictures.ts';
import type { MasterEffects } from '../model/effects.ts';
import { MasterPainter } from '../paint/master-painter.ts';
import type { Picture } from '../scene/picture.ts';
import { picture as whole } from '../scene/placement.ts';
import css from './layer-view.module.css';
import { PictureContext } from './picture-context.ts';

type SurfaceProps = { readonly picture: Picture; readonly effects: MasterEffects };

/** While master effects or colours are in force, a painted copy of the picture with them covers the stage. */
export function MasterSurface({ picture, effects }: SurfaceProps) {
  const isNeeded = needsMasterPass(effects);
  const isSeenPlain = useRef(false);
  // Runs after every render, so while rendering the ref still tells of the render before. When
  // effects come on over a plain picture it reads true, and the copy waits; on a first mount it
  // reads false.
  useEffect(() => {
    isSeenPlain.current = !isNeeded && picture.length > 0;
  });
  return isNeeded ? <PaintedCopy picture={picture} effects={effects} waits={isSeenPlain.current} /> : null;
}

type CopyProps = SurfaceProps & {
  /** The plain stage is in sight, and stays so until the first copy is there. Else it must never be seen. */
  readonly waits: boolean;
};

function PaintedCopy({ picture, effects, waits }: CopyProps) {
  const { surface, pixels, isSeen } = useContext(PictureContext);
  const canvas = useRef<HTMLCanvasElement>(null);
  const painter = useRef<MasterPainter>(undefined);
  // Takes waits only at mount. Later renders pass other values, which change nothing here.
  const [covers, setCovers] = useState(!waits);
  // An empty picture leaves nothing plain to keep in sight, so the cover comes at once, in this
  // same render.
  if (!covers && picture.length === 0) setCovers(true);
  useLayoutEffect(() => {
    if (!canvas.current) return;
    const find = (layerId: string) => livePictures.find(surface, layerId);
    const opened = new MasterPainter(canvas.current, find, () => setCovers(true));
    painter.current = opened;
    return () => opened.close();
  }, [surface]);

  const paint = useEffectEvent((now: number): void => {
    // At most two pixels for each one of the picture, however dense the screen. A height of 0
    // paints nothing.
    const sideOf = (side: number): number => Math.round(side * Math.min(2, pixels));
    const size = { width: sideOf(whole.width), height: sideOf(whole.height) };
    if (size.height > 0) painter.current?.paint(picture, effects, size, now);
  });
  useEffect(() => (isSeen ? framesOf(window).listen((now) => paint(now)) : undefined), [isSeen]);
  const isDark = picture.length === 0;
  // Paints darkness before the browser shows the page, without waiting for a frame. It stands
  // below the effect that opens the painter, which it needs.
  useLayoutEffect(() => {
    if (isDark) paint(Date.now());
  }, [isDark]);
  return <canvas ref={canvas} className={css.live} hidden={!covers} data-covers={covers || undefined} aria-hidden />;
}
