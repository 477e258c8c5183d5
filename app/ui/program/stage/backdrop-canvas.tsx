import { useLayoutEffect, useRef, useSyncExternalStore } from 'react';
import { paintBackdrop } from '../looks/backdrop.ts';
import { restored } from '../looks/restored.ts';
import { type Backdrop, pictureHeight, pictureWidth } from '../scene/scene.ts';

/** Painted when the ground changes, not at each step of the words over it. */
export function BackdropCanvas({ backdrop }: { readonly backdrop: Backdrop }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const graphics = useSyncExternalStore(restored.subscribe, restored.get);
  // biome-ignore lint/correctness/useExhaustiveDependencies: new graphics have an empty canvas
  useLayoutEffect(() => {
    const context = canvas.current?.getContext('2d', { alpha: false });
    if (context) paintBackdrop(context, backdrop);
  }, [backdrop, graphics]);
  return <canvas ref={canvas} width={pictureWidth} height={pictureHeight} aria-hidden />;
}
