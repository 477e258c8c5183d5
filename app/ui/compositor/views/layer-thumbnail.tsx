import { useEffect, useRef } from 'react';
import { loadFaces } from '../../program/looks/faces.ts';
import { PicturePainter } from '../../program/paint/picture-painter.ts';
import { compositionScene } from '../../program/scene/composition-scene.ts';
import type { NewLayer } from '../model/layer-makers.ts';

/** Twice the size of a tile's picture. */
const SIZE = { width: 256, height: 144 };

/** As an image's address: each canvas in the page would make every frame of the stage a little dearer. */
function stillOf(layer: NewLayer): string {
  const canvas = Object.assign(document.createElement('canvas'), SIZE);
  const context = canvas.getContext('2d');
  const { start, duration } = layer;
  const transport = { playing: false, position: start + duration / 2, startedAt: 0 };
  const composition = { name: '', layers: [{ ...layer, id: '' }], duration: start + duration, loop: false, transport };
  const scene = compositionScene(composition, { now: 0, shownSince: 0, clean: false });
  if (context) new PicturePainter(() => undefined).paint(context, [{ kind: 'dark' }, ...scene]);
  return canvas.toDataURL('image/jpeg', 0.92);
}

/** A layer as the audience would see it, halfway through. Painted once, when it is scrolled into sight. */
export function LayerThumbnail({ layer }: { readonly layer: NewLayer }) {
  const image = useRef<HTMLImageElement>(null);
  useEffect(() => {
    const sight = new IntersectionObserver(async (entries) => {
      if (!entries.some(({ isIntersecting }) => isIntersecting)) return;
      sight.disconnect();
      await loadFaces();
      if (image.current) image.current.src = stillOf(layer);
    });
    if (image.current) sight.observe(image.current);
    return () => sight.disconnect();
  }, [layer]);
  return <img ref={image} alt="" draggable={false} {...SIZE} />;
}
