import { boundsOf, type Rect } from '../model/layer-media.ts';
import type { Fade } from '../model/motion.ts';
import type { Matrix } from '../scene/matrix.ts';
import type { Picture } from '../scene/picture.ts';
import type { TextFace, TextSlide } from '../scene/scene.ts';
import type { LayerPart } from '../scene/scene-layer.ts';
import { measureFace } from './faces.ts';
import { glassOutline } from './glass.ts';
import { layOutText, type PlacedRow } from './text-layout.ts';

/** Words of one colour, and where they stand on the picture. */
export type StandingWords = {
  readonly color: string;
  readonly places: readonly Rect[];
  /** The share of what lies behind them that is seen. A plate takes the rest. */
  readonly open: number;
  /** The share of their luminance that counts: a motion takes some of it again and again. */
  readonly light: number;
  /** It takes the ground that the words leave, and becomes lighter itself where that is too bright. */
  readonly isHeading?: true;
};

const isWritten = ({ content }: LayerPart): boolean =>
  content.kind === 'painted' && (content.look.kind === 'title' || content.look.kind === 'timer');

/** Whether a part has words that need a ground to be read on. A quiz and a scoreboard bring their own. */
export const needsGround = (part: Picture[number]): boolean =>
  part.kind === 'text' || (part.kind === 'layer' && !part.isAway && part.parts.some(isWritten));

export function standingWords(part: Picture[number]): readonly StandingWords[] {
  if (part.kind === 'text') return slideWords(part);
  return part.kind === 'layer' ? part.parts.flatMap((one) => layerWords(one, part.matrix)) : [];
}

function slideWords(slide: TextSlide): readonly StandingWords[] {
  const { left, width, heading, lines } = layOutText(slide, measureFace);
  const placesOf = (rows: readonly PlacedRow[], face: TextFace): readonly Rect[] =>
    rows.map(({ text, baseline, size }) => {
      const across = measureFace(text, face) * size;
      const x = left + { left: 0, center: 0.5, right: 1 }[slide.align] * (width - across);
      return { x, y: baseline - 0.8 * size, width: across, height: size };
    });
  const all = placesOf(
    lines.flatMap((line) => line.rows),
    slide.face,
  );
  return [
    { color: slide.color, places: all, open: 1, light: 1 },
    // A ray that passes under the heading alone must not decide on its colour.
    {
      color: slide.headingColor,
      places: [...all, ...placesOf(heading, slide.headingFace)],
      open: 1,
      light: LESS_WILL_DO,
      isHeading: true,
    },
  ];
}

function layerWords({ content, size }: LayerPart, [a, b, c, d, e, f]: Matrix): readonly StandingWords[] {
  if (content.kind !== 'painted') return [];
  const { look, lean, fade } = content;
  if (look.kind !== 'title' && look.kind !== 'timer') return [];
  const outline = glassOutline({ radius: 0, opacity: 1, look, size, lean });
  return [
    {
      color: look.color,
      places: [boundsOf(outline.map(([x, y]) => [a * x + c * y + e, b * x + d * y + f] as const))],
      open: look.kind === 'title' ? openTitle(look) : look.plate ? 0.2 : 1,
      light: fade ? leastLight(fade) : 1,
    },
  ];
}

const openTitle = ({ form, layout }: { readonly form: string; readonly layout: { readonly panel?: true } }): number =>
  form === 'strap' ? 0.2 : layout.panel ? 0.5 : 1;

/** A heading, and words for the moment in which they are dimmed, do with a contrast of 3 in place of 4. */
const LESS_WILL_DO = 4 / 3;

/** Where letters let the ground through, they lose only half as much as in the dark. */
function leastLight({ from: { filters, opacity } }: Fade): number {
  const brightness = filters.reduce((all, filter) => (filter[0] === 'brightness' ? all * filter[1] : all), 1);
  return Math.min(1, LESS_WILL_DO * (brightness * (0.5 + 0.5 * opacity)) ** 2.2);
}
