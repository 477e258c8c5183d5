/*
 * Decides from the master effects and the layers' grades whether a picture needs a colour pass,
 * and if so paints it on a canvas about thirty times a second. Each round takes the live layers'
 * current elements from livePictures, paints the whole picture, then applies the effects to the
 * canvas itself.
 */
import { useContext, useEffect, useEffectEvent, useRef } from 'react';
import { colorTreatment } from '../../video/engine/color-treatment.ts';
import { framesOf } from '../media/frames.ts';
import { livePictures } from '../media/live-pictures.ts';
import type { MasterEffects } from '../model/effects.ts';
import { PicturePainter } from '../paint/picture-painter.ts';
import type { Picture } from '../scene/picture.ts';
import { picture as whole } from '../scene/placement.ts';
import css from './layer-view.module.css';
import { PictureContext } from './picture-context.ts';

const PERIOD_MS = 1000 / 30;

type SurfaceProps = { readonly picture: Picture; readonly effects: MasterEffects };

/** A page can't grade colours: while a picture needs that, a painted copy of it covers the stage. */
export function MasterLutSurface({ picture, effects }: SurfaceProps) {
  // The empty list drops parts without a grade, so only real grades are asked about.
  const grades = picture.flatMap((part) => (part.kind === 'layer' && part.grade) || []);
  const isNeeded = picture.length > 0 && colorTreatment.needsColorPass(effects, grades);
  return isNeeded ? <PaintedCopy picture={picture} effects={effects} /> : null;
}

function PaintedCopy({ picture, effects }: SurfaceProps) {
  const { surface, pixels, isSeen } = useContext(PictureContext);
  const canvas = useRef<HTMLCanvasElement>(null);
  // As an effect event it reads the newest picture and effects, while the listener below stays
  // subscribed across renders.
  const paint = useEffectEvent((painter: PicturePainter, context: CanvasRenderingContext2D): void => {
    // Whatever goes wrong on the way uncovers the stage.
    context.canvas.hidden = true;
    painter.paint(context, picture);
    context.canvas.hidden = !colorTreatment.applyMasterEffects(context.canvas, effects);
  });
  useEffect(() => {
    const context = canvas.current?.getContext('2d');
    if (!context || !isSeen) return;
    const painter = new PicturePainter((layerId) => livePictures.find(surface, layerId));
    let last = 0;
    return framesOf(window).listen((now) => {
      if (Math.abs(now - last) < PERIOD_MS) return;
      // Keeps the beat instead of starting it from now. With last at 1000 and now at 1040, the 6.7
      // ms too many are taken off and last becomes 1033.3, so lateness does not add up.
      last = now - ((now - last) % PERIOD_MS);
      paint(painter, context);
    });
  }, [surface, isSeen]);
  // Never more than the picture's own size and never 0: a side of 1000 gives 250 at 0.25 pixels,
  // and stays 1000 at 2.
  const sideOf = (side: number): number => Math.max(1, Math.round(side * Math.min(1, pixels)));
  return (
    <canvas ref={canvas} className={css.live} width={sideOf(whole.width)} height={sideOf(whole.height)} aria-hidden />
  );
}
