import { Endings } from '../../../shared/endings.ts';
import { arrivals } from '../../program/looks/arrivals.ts';
import { shaderPicturesOf } from '../../program/media/shader-pictures.ts';
import type { ProgramState } from '../../program/model/program-state.ts';
import { GroundLight } from '../../program/paint/ground-light.ts';
import { MasterPainter } from '../../program/paint/master-painter.ts';
import { pictureOf } from '../../program/scene/picture.ts';
import { reportFailedPass } from '../../video/engine/color-trouble.ts';
import { showFrame } from '../../video/engine/live-frames.ts';
import { treatmentShop } from '../../video/engine/treatment-shop.ts';

const size = { width: 640, height: 360 };

const newCanvas = () => Object.assign(document.createElement('canvas'), size);

/**
 * Paints a feed once, for however many screens show it, and again when a face, an image or a pattern that it waited for
 * has come. `show` gets the picture's address. Ends with the returned function.
 */
export function paintFeedStill(state: ProgramState, show: (address: string) => void): () => void {
  const still = newCanvas();
  const now = Date.now();
  const picture = pictureOf(state, { now, shownSince: now, isStill: true });
  const patterns = new Map<string, HTMLCanvasElement>();
  const showStill = (): void => show(still.toDataURL('image/jpeg', 0.92));
  const findPattern = (layerId: string) => patterns.get(layerId);
  const painter = new MasterPainter(still, findPattern, showStill);
  const paint = (): void => painter.paint(new GroundLight(findPattern).under(picture), state.masterEffects, size, now);
  let isWanted = true;

  const endings = new Endings([arrivals.subscribe(paint), () => painter.close()]);
  for (const { content } of picture.flatMap((part) => (part.kind === 'layer' ? part.parts : []))) {
    if (content.kind !== 'live' || content.source.type !== 'shader') continue;
    const { layerId, source, treatment } = content;
    const [drawn, shown] = [newCanvas(), newCanvas()];
    const view = shaderPicturesOf(window).open(drawn, async () => {
      const graded = treatment && (await treatmentShop.treat(drawn, size, treatment).catch(reportFailedPass));
      showFrame(shown, graded ?? drawn, size);
      graded?.close();
      if (isWanted) paint();
    });
    patterns.set(layerId, shown);
    view.update(source, size.width, size.height);
    endings.add(() => view.close());
  }
  if (picture.length === 0) showStill();
  paint();
  return () => {
    isWanted = false;
    endings.end();
  };
}
