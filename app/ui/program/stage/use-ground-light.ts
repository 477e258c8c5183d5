import { useEffect, useState } from 'react';
import { livePictures } from '../media/live-pictures.ts';
import { GroundLight } from '../paint/ground-light.ts';
import type { Picture } from '../scene/picture.ts';

/** The picture with a ground that its words can be read on. */
export function useGroundLight(picture: Picture, surface: string, isSeen: boolean): Picture {
  const [light] = useState(() => new GroundLight((layerId) => livePictures.find(surface, layerId)));
  const [, draw] = useState(0);
  const lit = light.under(picture);
  const { restMs } = light;
  useEffect(() => {
    if (!isSeen || restMs === Infinity) return;
    const timer = setTimeout(() => draw((count) => count + 1), restMs);
    return () => clearTimeout(timer);
  });
  return lit;
}
