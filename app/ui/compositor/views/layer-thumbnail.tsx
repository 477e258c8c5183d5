import { useEffect, useRef } from 'react';
import { loadFaces } from '../../program/looks/faces.ts';
import { PicturePainter } from '../../program/paint/picture-painter.ts';
import { compositionScene } from '../../program/scene/composition-scene.ts';
import type { NewLayer } from '../model/layer-makers.ts';

/** Twice the size of a tile's picture. */
const SIZE = { width: 256, height: 144 };

/** A layer as the audience would see it, halfway through. Painted once, when it is scrolled into sight. */
export function LayerThumbnail({ layer }: { readonly layer: NewLayer }) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const paint = (context: CanvasRenderingContext2D | null | undefined): void => {
      if (!context) return;
      const { start, duration } = layer;
      const transport = { playing: false, position: start + duration / 2, startedAt: 0 };
      const composition = {
        name: '',
        layers: [{ ...layer, id: '' }],
        duration: start + duration,
        loop: false,
        transport,
      };
      const scene = compositionScene(composition, { now: 0, shownSince: 0, clean: false });
      new PicturePainter(() => undefined).paint(context, [{ kind: 'dark' }, ...scene]);
    };
    const sight = new IntersectionObserver((entries) => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
      sight.disconnect();
      void loadFaces().then(() => paint(canvas.current?.getContext('2d')));
    });
    if (canvas.current) sight.observe(canvas.current);
    return () => sight.disconnect();
  }, [layer]);
  return <canvas ref={canvas} {...SIZE} />;
}
