import { TreatedPicture } from '../../video/engine/treated-picture.ts';
import { livePictures } from './live-pictures.ts';

export type Treating = Pick<TreatedPicture, 'update' | 'close'>;

/** Puts a canvas with the treated picture of a layer in the place of its original, for every painter of the surface. */
export function treatPicture(
  surface: string,
  layerId: string,
  canvas: HTMLCanvasElement,
  onCovering?: (covers: boolean) => void,
): Treating {
  let uncover = livePictures.cover(surface, layerId, canvas);
  const original = () => livePictures.findOriginal(surface, layerId);
  const treated = new TreatedPicture(canvas, original, (covers) => {
    if (covers) uncover = livePictures.cover(surface, layerId, canvas);
    else uncover();
    onCovering?.(covers);
  });
  return {
    update: (treatment, room) => treated.update(treatment, room),
    close() {
      treated.close();
      uncover();
    },
  };
}
