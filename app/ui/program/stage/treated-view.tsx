import { type CSSProperties, useContext, useLayoutEffect, useRef, useState } from 'react';
import type { Treatment } from '../../video/model/treatment.ts';
import { type Treating, treatPicture } from '../media/treat-picture.ts';
import type { Size } from '../model/layer-media.ts';
import css from './layer-view.module.css';
import { PictureContext } from './picture-context.ts';

type TreatedProps = {
  readonly layerId: string;
  readonly treatment: Treatment;
  readonly size: Size;
  readonly resolution: number;
  readonly style: CSSProperties;
};

/** A live picture with its table, grade and key. The original plays unseen before it, and shows again after a failure. */
export function TreatedView({ layerId, treatment, size, resolution, style }: TreatedProps) {
  const { surface, isSeen } = useContext(PictureContext);
  const canvas = useRef<HTMLCanvasElement>(null);
  const treating = useRef<Treating>(undefined);
  const [covers, setCovers] = useState(true);
  useLayoutEffect(() => {
    if (!canvas.current) return;
    const opened = treatPicture(surface, layerId, canvas.current, setCovers);
    treating.current = opened;
    setCovers(true);
    return () => opened.close();
  }, [surface, layerId]);
  const pixels = isSeen ? resolution : 0;
  useLayoutEffect(() =>
    treating.current?.update(treatment, { width: size.width * pixels, height: size.height * pixels }),
  );
  return (
    <canvas
      ref={canvas}
      className={css.live}
      style={style}
      hidden={!covers}
      data-treated={covers || undefined}
      aria-hidden
    />
  );
}
