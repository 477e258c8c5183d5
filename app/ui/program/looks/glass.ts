import type { Outline, Rect, Size } from '../model/layer-media.ts';
import type { Look } from '../scene/look.ts';
import { leaningPoint } from '../scene/matrix.ts';
import type { Glass } from '../scene/scene-layer.ts';
import { facesLoaded } from './faces.ts';
import { symbolSide } from './symbol.ts';
import { titlePane } from './title.ts';

/** A rectangle with round corners, in the box of a layer. */
export type Pane = Rect & { readonly corner: number };

const known = new WeakMap<Glass, { readonly faces: number; readonly outline: Outline }>();

/** The edge of a layer's glass, in its box. It lies behind what is seen of the layer, not behind the room around it. */
export function glassOutline(glass: Glass): Outline {
  const kept = known.get(glass);
  if (kept?.faces === facesLoaded()) return kept.outline;
  const { look, size, lean } = glass;
  const upright = outlineOf(paneOf(look, size));
  const outline = lean ? upright.map(([x, y]) => leaningPoint(lean, x, y)) : upright;
  known.set(glass, { faces: facesLoaded(), outline });
  return outline;
}

function paneOf(look: Look | null, size: Size): Pane {
  if (look?.kind === 'title') return titlePane(look, size);
  if (look?.kind === 'symbol') {
    const side = 1.6 * symbolSide(size);
    return { x: (size.width - side) / 2, y: (size.height - side) / 2, width: side, height: side, corner: side / 2 };
  }
  const isPill = look?.kind === 'timer' && look.plate === 'pill';
  const isCard = look?.kind === 'timer' || look?.kind === 'quiz' || look?.kind === 'scoreboard';
  return { x: 0, y: 0, ...size, corner: isPill ? size.height / 2 : isCard ? 0.05 * size.height : 0 };
}

const STEPS = 10;

/** Clockwise, from the lower right corner. */
function outlineOf({ x, y, width, height, corner: wanted }: Pane): Outline {
  const corner = Math.min(wanted, width / 2, height / 2);
  const [left, top, right, bottom] = [x + corner, y + corner, x + width - corner, y + height - corner];
  const centres: Outline = [
    [right, bottom],
    [left, bottom],
    [left, top],
    [right, top],
  ];
  return centres.flatMap(([across, down], quarter) =>
    Array.from({ length: STEPS + 1 }, (_, step) => {
      const angle = ((quarter + step / STEPS) * Math.PI) / 2;
      return [across + corner * Math.cos(angle), down + corner * Math.sin(angle)] as const;
    }),
  );
}
