import { type Filter, filterReach, filterText } from '../model/filter.ts';
import { grownBy } from '../model/layer-media.ts';
import type { Finish } from '../scene/scene-layer.ts';
import type { Brush } from './brush.ts';
import type { Shown } from './fading.ts';
import { BLUR_SPREAD } from './filtered.ts';
import { leaningSheet } from './leaning.ts';
import { begin, MOST_DEAR_PIXELS, newCanvas } from './sheet.ts';

const blurredSheet = newCanvas();

/** A tile, blurred and tilted as it is seen in this frame. */
export function finished(tile: Shown, finish: Finish | undefined): Shown {
  let shown = tile;
  if (finish?.blur) {
    const filters: readonly Filter[] = [['blur', finish.blur]];
    const wanted = Math.min(resolutionOf(shown), BLUR_SPREAD / finish.blur);
    const area = grownBy(shown.place, filterReach(filters));
    const { brush, place, resolution } = begin(blurredSheet, area, wanted, MOST_DEAR_PIXELS);
    brush.filter = filterText(filters, resolution);
    draw(brush, shown);
    shown = { image: brush.canvas, place };
  }
  if (finish?.lean) {
    const upright = shown;
    const sheet = leaningSheet((piece) => draw(piece, upright), upright.place, finish.lean, resolutionOf(upright));
    shown = { image: sheet.brush.canvas, place: sheet.place };
  }
  return shown;
}

const resolutionOf = ({ image, place }: Shown): number => image.width / place.width;

function draw(brush: Brush, { image, place }: Shown): void {
  brush.drawImage(image, place.x, place.y, place.width, place.height);
}
