import { useLayoutEffect, useRef } from 'react';
import { paintBackdrop } from '../looks/backdrop.ts';
import { type Backdrop, pictureHeight, pictureWidth } from '../scene/scene.ts';

/** Painted when the ground changes, not at each step of the words over it. */
export function BackdropCanvas({ backdrop }: { readonly backdrop: Backdrop }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d', { alpha: false });
    if (context) paintBackdrop(context, backdrop);
  }, [backdrop]);
  return <canvas ref={canvas} width={pictureWidth} height={pictureHeight} aria-hidden />;
}
