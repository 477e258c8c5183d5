import { onFacesLoaded } from '../../program/looks/faces.ts';
import { imageCache } from '../../program/looks/images.ts';
import { shaderPicturesOf } from '../../program/media/shader-pictures.ts';
import type { ProgramState } from '../../program/model/program-state.ts';
import { PicturePainter } from '../../program/paint/picture-painter.ts';
import { pictureOf } from '../../program/scene/picture.ts';
import { colorTreatment } from '../../video/engine/color-treatment.ts';

const size = { width: 640, height: 360 };

const newCanvas = () => Object.assign(document.createElement('canvas'), size);

/**
 * Paints a feed once, for however many screens show it, and again when a face, an image or a pattern that it waited for
 * has come. `show` gets the picture's address. Ends with the returned function.
 */
export function paintFeedStill(state: ProgramState, show: (address: string) => void): () => void {
  const context = newCanvas().getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('This browser has no canvas');
  const now = Date.now();
  const picture = pictureOf(state, { now, shownSince: now, isStill: true });
  const patterns = new Map<string, HTMLCanvasElement>();
  const painter = new PicturePainter((layerId) => patterns.get(layerId));
  const paint = (): void => {
    painter.paint(context, picture);
    colorTreatment.applyMasterEffects(context.canvas, state.masterEffects);
    show(context.canvas.toDataURL('image/jpeg', 0.92));
  };

  const endings = [onFacesLoaded(paint), imageCache.onArrival(paint)];
  for (const { content } of picture.flatMap((part) => (part.kind === 'layer' ? part.parts : []))) {
    if (content.kind !== 'live' || content.source.type !== 'shader') continue;
    const canvas = newCanvas();
    const view = shaderPicturesOf(window).open(canvas, paint);
    patterns.set(content.layerId, canvas);
    view.update(content.source, size.width, size.height);
    endings.push(() => view.close());
  }
  paint();
  return () => {
    for (const end of endings) end();
  };
}
