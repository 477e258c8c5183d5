import { type Filter, filterText } from '../model/filter.ts';
import { begin, drawSheet, newCanvas, type Sheet } from './sheet.ts';

type Shadow = Extract<Filter, readonly ['drop-shadow', ...unknown[]]>;

/** Pixels that a blur has to spread over to look smooth. What is blurred more needs fewer of them. */
export const BLUR_SPREAD = 4;

const isSoftShadow = (filter: Filter): filter is Shadow => filter[0] === 'drop-shadow' && filter[3] >= BLUR_SPREAD;

const [casterCanvas, castCanvas, haloCanvas] = [newCanvas(), newCanvas(), newCanvas()];

/**
 * Draws one sheet onto another through filters. Soft shadows and glows are thrown on a small copy: at full size they
 * take ten times as long as all the rest of a title, and the picture would stand still whenever one comes in.
 */
export function drawFiltered(onto: Sheet, plain: Sheet, filters: readonly Filter[]): void {
  const shadows = filters.filter(isSoftShadow);
  if (shadows.length > 0) {
    const later = filters.slice(filters.findLastIndex(isSoftShadow) + 1);
    drawSheet(onto.brush, through(later, haloOf(plain, shadows, onto)));
  }
  const others = filters.filter((filter) => !isSoftShadow(filter));
  onto.brush.filter = filterText(others, onto.resolution);
  drawSheet(onto.brush, plain);
}

/** The shadows without what throws them. As in a chain of filters, each is thrown by those before it too. */
function haloOf(plain: Sheet, shadows: readonly Shadow[], { place, resolution: finest }: Sheet): Sheet {
  const resolution = Math.min(finest, BLUR_SPREAD / Math.min(...shadows.map(([, , , radius]) => radius)));
  const [caster, halo] = [begin(casterCanvas, place, resolution), begin(haloCanvas, place, resolution)];
  caster.brush.imageSmoothingQuality = 'medium';
  drawSheet(caster.brush, plain);
  for (const [, right, down, radius, color] of shadows) {
    const cast = begin(castCanvas, place, resolution);
    cast.brush.filter = filterText([['blur', radius]], resolution);
    drawSheet(cast.brush, caster, right, down);
    cast.brush.filter = 'none';
    cast.brush.globalCompositeOperation = 'source-in';
    cast.brush.fillStyle = color;
    cast.brush.fillRect(cast.place.x, cast.place.y, cast.place.width, cast.place.height);
    for (const { brush } of [caster, halo]) {
      brush.globalCompositeOperation = 'destination-over';
      drawSheet(brush, cast);
    }
  }
  return halo;
}

function through(filters: readonly Filter[], sheet: Sheet): Sheet {
  const filtered = begin(castCanvas, sheet.place, sheet.resolution);
  filtered.brush.filter = filterText(filters, sheet.resolution);
  drawSheet(filtered.brush, sheet);
  return filtered;
}
