import { begin, newCanvas, type Sheet } from './sheet.ts';
import type { Tile } from './tile.ts';

/** A tile on its way to another, which is as fine and reaches no further. */
export type Fading<To = Tile> = { readonly to: To; readonly opacities: readonly [from: number, to: number] };

/** To be drawn at once: the image of a fade is painted over with its next step. */
export type Shown = { readonly image: ImageBitmap | OffscreenCanvas; readonly place: Tile['place'] };

/** Each fade keeps its sheet: in a worker a new one has to wait for the page. */
const lastSteps = new WeakMap<Tile, Fading & { readonly sheet: Sheet }>();

/** One tile over the other, each as strong as it is told. */
export function faded(from: Tile, fading: Fading | undefined): Shown {
  if (!fading) return from;
  const { to, opacities } = fading;
  const last = lastSteps.get(from);
  const isSameFade = last?.to === to;
  const sheet = isSameFade ? last.sheet : begin(newCanvas(), from.place, to.image.width / to.place.width);
  const { brush, place } = sheet;
  if (!isSameFade || last.opacities.some((opacity, end) => opacity !== opacities[end])) {
    const draw = ({ image, place: { x, y, width, height } }: Tile, opacity: number): void => {
      brush.globalAlpha = opacity;
      brush.drawImage(image, x, y, width, height);
    };
    brush.clearRect(place.x, place.y, place.width, place.height);
    draw(from, opacities[0]);
    draw(to, opacities[1]);
    lastSteps.set(from, { to, opacities, sheet });
  }
  return { image: brush.canvas, place };
}
