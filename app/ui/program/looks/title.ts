/*
 * Breaks the words of a title, finds the area they cover, and paints everything else around that
 * area: first a strap or a glass panel, then the shape, then the words on top. A card is centred
 * in its box, a strap stands at the bottom left. The pane for glass behind a title comes from the
 * same setting of the words, so both agree on where they stand. Colours are checked against the
 * luminance of the ground, which goes into the look only if it changes them.
 */
import { readableOn } from '../../../shared/contrast.ts';
import { withOpacity } from '../../../shared/hex-color.ts';
import { sameContent } from '../../../shared/keep.ts';
import type { Size } from '../model/layer-media.ts';
import type { TitleShape } from '../model/title-looks.ts';
import { fontStack } from '../scene/cue-text.ts';
import type { TitleLook } from '../scene/look.ts';
import type { TextFace } from '../scene/scene.ts';
import { type Brush, paintPanel, shade, throwShadow, tint } from './brush.ts';
import type { Pane } from './glass.ts';
import { outlines } from './symbol.ts';
import { type Block, blockHeight, fittedBlock, paintBlock } from './words.ts';

/** Of a shape that stands before the words. */
const LEADING_SIDE = 110;
const leads = ({ shape }: TitleLook): boolean => shape === 'Diamond' || shape === 'Hexagon';

type Area = { readonly left: number; readonly top: number; readonly width: number; readonly height: number };

/** A title with its words broken and its lines placed in its box. */
type SetTitle = {
  readonly title: Block;
  readonly secondary: Block | null;
  /** What the words cover. */
  readonly area: Area;
  readonly titleTop: number;
  /**
   * Without a second text this is just the lower edge of the title, and nothing is painted there.
   */
  readonly secondaryTop: number;
};

export function paintTitle(brush: Brush, look: TitleLook, size: Size): void {
  const set = setTitle(look, size);
  if (look.form === 'strap') paintStrap(brush, look, set.area);
  else if (look.layout.panel) paintGlassPanel(brush, cardPanel(set.area));
  paintShape(brush, look, set);
  paintText(brush, look, set);
}

/** The ground that the words stand on. */
export function titlePane(look: TitleLook, size: Size): Pane {
  const { area } = setTitle(look, size);
  // Narrower than the painted plate, which runs on for 150 while it fades. For words from 34 to
  // 434 the plate ends at 584, the pane at 468.
  if (look.form === 'strap') return { ...strapPlate(area), width: area.left + area.width + strapPadding };
  return look.shape === 'Rounded Rectangle' && !look.layout.panel ? shapePanel(area) : cardPanel(area);
}

const setTitle = (look: TitleLook, size: Size): SetTitle => (look.form === 'card' ? setCard : setStrap)(look, size);

/**
 * The second text can only be set after the title, since its size follows from the one that the
 * title was fitted to: a title of 100 gives 36 and a gap of 24. Under a small title it still asks
 * for 24, and may be fitted down to 16.
 */
function setWords(look: TitleLook, width: number, height: number) {
  const family = look.layout.serif ? fontStack('Serif') : look.family;
  const face: TextFace = { family, weight: look.form === 'card' ? 800 : 750, italic: false };
  const small: TextFace = { family: fontStack('Inter'), weight: 700, italic: false };
  const text = look.layout.capitals ? look.text.toUpperCase() : look.text;
  const title = fittedBlock(text, face, look.size, { width, height, pitch: 1.12, smallest: 20 });
  const secondary = look.secondary
    ? fittedBlock(look.secondary.toUpperCase(), small, Math.max(24, 0.36 * title.size), {
        width,
        height: 80,
        smallest: 16,
      })
    : null;
  const gap = secondary ? 0.24 * title.size : 0;
  return { title, secondary, gap, height: blockHeight(title) + gap + (secondary ? blockHeight(secondary) : 0) };
}

function setCard(look: TitleLook, { width, height }: Size): SetTitle {
  const words = setWords(look, 0.86 * width, 0.72 * height);
  const top = (height - words.height) / 2;
  // The wider of the two texts decides, so that panel and shape go round both.
  const across = Math.max(words.title.width, words.secondary?.width ?? 0);
  return {
    ...words,
    area: { left: (width - across) / 2, top, width: across, height: words.height },
    titleTop: top,
    secondaryTop: top + blockHeight(words.title) + words.gap,
  };
}

const strapPadding = 34;

function setStrap(look: TitleLook, { width, height }: Size): SetTitle {
  const words = setWords(look, Math.min(900, 0.74 * width), height - 2 * strapPadding);
  // Measured up from the bottom: more rows raise the top, and the last one stays 34 above the
  // lower edge.
  const top = height - strapPadding - words.height;
  return {
    ...words,
    area: {
      left: strapPadding + (leads(look) ? LEADING_SIDE + 20 : 0),
      top,
      width: Math.max(words.title.width, words.secondary?.width ?? 0),
      height: words.height,
    },
    titleTop: top,
    secondaryTop: top + blockHeight(words.title) + words.gap,
  };
}

/**
 * Words of 400 x 100 at (200, 300) get a card panel of 496 x 160 at (152, 270).
 */
const grown = ({ left, top, width, height }: Area, aside: number, above: number, corner: number): Pane => ({
  x: left - aside,
  y: top - above,
  width: width + 2 * aside,
  height: height + 2 * above,
  corner,
});

const cardPanel = (area: Area): Pane => grown(area, 48, 30, 22);
const shapePanel = (area: Area): Pane => grown(area, 20, 14, 18);
/**
 * It starts at the left edge of the box, wherever the words begin, since a leading shape stands on
 * it too. With 26 added below the words, it ends 8 above the bottom of the box.
 */
const strapPlate = (area: Area): Pane => ({
  ...grown(area, 0, strapPadding - 8, 0),
  x: 0,
  width: area.left + area.width + 150,
});

function paintGlassPanel(brush: Brush, { x: left, y: top, width, height, corner }: Pane): void {
  paintPanel(brush, withOpacity('#0a0f1a', 0.5), [left, top, width, height], corner);
  const edge = brush.createLinearGradient(0, top, 0, top + height);
  edge.addColorStop(0, withOpacity('#ffffff', 0.34));
  edge.addColorStop(1, withOpacity('#ffffff', 0.1));
  brush.strokeStyle = edge;
  brush.lineWidth = 2;
  // Strokes the path that `paintPanel` has left in the brush, so no other path may be begun in
  // between.
  brush.stroke();
}

/** A dark plate that fades out behind the last letters, with a bar of colour where the eye enters. */
function paintStrap(brush: Brush, { accent }: TitleLook, area: Area): void {
  const { y: top, width, height } = strapPlate(area);
  // On a plate of 584 the second stop is at 397. The dark thins out only slowly up to there, and
  // is gone at the right edge.
  const plate = brush.createLinearGradient(0, 0, width, 0);
  plate.addColorStop(0, withOpacity('#070a11', 0.92));
  plate.addColorStop(0.68, withOpacity('#070a11', 0.78));
  plate.addColorStop(1, withOpacity('#070a11', 0));
  paintPanel(brush, plate, [0, top, width, height]);
  paintPanel(brush, accent, [0, top, 8, height]);
}

type PaintShape = (brush: Brush, accent: string, set: SetTitle) => void;

/** A drawing on a square of 100 x 100. */
function fillOutline(brush: Brush, path: string, side: number, x: number, y: number): void {
  // Moves and scales the brush for good: the caller has to save and restore it.
  brush.translate(x, y);
  brush.scale(side / 100, side / 100);
  brush.fill(new Path2D(path));
}

const leading =
  (path: string): PaintShape =>
  (brush, _, { area }) => {
    // Centred on the height of the words. In a strap the words start at 34 + 130 = 164, which puts
    // the shape back at 34, on the padding.
    const top = area.top + (area.height - LEADING_SIDE) / 2;
    fillOutline(brush, path, LEADING_SIDE, area.left - LEADING_SIDE - 20, top);
  };

/** Over the end of the words. */
const crowning =
  (path: string): PaintShape =>
  (brush, _, { area }) =>
    fillOutline(brush, path, 86, area.left + area.width - 30, area.top - 66);

/** `null`: no more than a name, by which templates are found. */
const shapes: Readonly<Record<TitleShape, PaintShape | null>> = {
  // It fits into the gap before the second text: under a title of 100 it takes 7 to 10, and the
  // text begins at 24.
  Line: (brush, accent, { area, title, titleTop }) =>
    paintPanel(brush, accent, [area.left, titleTop + blockHeight(title) + 0.07 * title.size, area.width, 3], 1.5),
  Circle: (brush, _, { area }) => {
    brush.beginPath();
    brush.arc(area.left + area.width + 22, area.top - 32, 46, 0, 2 * Math.PI);
    brush.fill();
  },
  'Rounded Rectangle': (brush, accent, { area }) => {
    const { x, y, width, height, corner } = shapePanel(area);
    paintPanel(brush, withOpacity(accent, 0.2), [x, y, width, height], corner);
  },
  Diamond: leading('M50 0L100 50L50 100L0 50Z'),
  Hexagon: leading('M50 0L93 25V75L50 100L7 75V25Z'),
  Arrow: null,
  Wave: (brush, accent, { area }) => {
    brush.strokeStyle = accent;
    brush.lineWidth = 10;
    brush.lineCap = 'round';
    // Round caps add 5 at each end of a dash: 12 and 24 show as dashes of 22 with 14 between them.
    // For the same reason the line starts and ends 5 inside the words.
    brush.setLineDash([12, 24]);
    brush.beginPath();
    brush.moveTo(area.left + 5, area.top + area.height + 14);
    brush.lineTo(area.left + area.width - 5, area.top + area.height + 14);
    brush.stroke();
  },
  Cross: crowning(outlines.cross.fill),
  Crown: null,
  Dove: null,
  'Music Note': null,
  Microphone: null,
  Camera: null,
  'Play Icon': null,
  Star: crowning(outlines.star.fill),
  Heart: crowning('M50 92C8 60 2 40 8 24C16 4 40 6 50 26C60 6 84 4 92 24C98 40 92 60 50 92Z'),
  Leaf: null,
  Laurel: null,
};

function paintShape(brush: Brush, { shape, accent }: TitleLook, set: SetTitle): void {
  // Nothing is painted for a title without a shape, nor for a shape that is only a name.
  const paint = shape && shapes[shape];
  if (!paint) return;
  // The shapes may change the transform, the dashes and the shadow as they like: all of it ends
  // here, before the words are painted.
  brush.save();
  brush.globalAlpha = 0.82;
  throwShadow(brush, accent, 28);
  brush.fillStyle = accent;
  paint(brush, accent, set);
  brush.restore();
}

/** Of the dark, and of the plate behind a name. */
const NIGHT = 0.01;

/** What a title is written in, on a ground of such a luminance. */
const inkOn = (ground: number, { color, accent }: TitleLook) => ({
  color: readableOn(ground, color),
  secondary: readableOn(ground, tint(accent, 0.45)),
});

/** The look knows its ground only where that changes its colours: it is painted anew for each. */
export function titleOn(ground: number, look: TitleLook): TitleLook {
  // The same object comes back where the ground makes no difference. A ground in the look would
  // change its key in the tile store, and equal pictures would be painted again for each
  // luminance.
  return sameContent(inkOn(ground, look), inkOn(NIGHT, look)) ? look : { ...look, ground };
}

function paintText(brush: Brush, stored: TitleLook, set: SetTitle): void {
  const { title, secondary, area } = set;
  const ink = inkOn(stored.ground ?? NIGHT, stored);
  const look = { ...stored, color: ink.color };
  const card = look.form === 'card';
  const [x, align] = card ? ([area.left + area.width / 2, 'center'] as const) : ([area.left, 'left'] as const);
  const put = (aside = 0, down = 0): void => paintBlock(brush, title, x + aside, set.titleTop + down, align);
  brush.save();
  // Before any of the words, since the clip it sets holds only for what is painted after it. The
  // restore at the end lifts it.
  if (look.typed !== null) typeOut(brush, look, set);
  // The depth of the letters grows with them: 1 for a size of 70, 2 for 140.
  const step = title.size / 70;
  if (look.neon) {
    // The widest glow comes first, so that the narrow ones lie over it and the light is strongest
    // close to the letters.
    for (const [color, radius] of [
      [look.accent, 42],
      [look.color, 20],
      [look.color, 8],
    ] as const) {
      throwShadow(brush, color, radius);
      brush.fillStyle = look.color;
      put();
    }
  } else {
    // The copies go from the farthest to the nearest, each covering part of the last. Only the
    // farthest throws a shadow: that of a nearer one would darken the copies under it.
    throwShadow(brush, withOpacity('#05070b', 0.6), 16, 0, 4);
    brush.fillStyle = shade(look.color, 0.78);
    put(3 * step, 3 * step);
    brush.shadowColor = 'transparent';
    brush.fillStyle = shade(look.color, 0.64);
    put(2 * step, 2 * step);
    brush.fillStyle = shade(look.color, 0.48);
    put(step, step);
  }
  // The last glow is still set after the neon passes, and would be thrown again by the outline and
  // the face.
  brush.shadowColor = 'transparent';
  // The line of 4 lies half inside the letters. The fill that follows covers that half, and 2 stay
  // visible around them.
  if (look.outlined) outlineRows(brush, title, x, set.titleTop, align);
  brush.fillStyle = look.neon ? tint(look.color, 0.6) : look.color;
  put();
  if (secondary) {
    throwShadow(brush, withOpacity('#05070b', 0.6), 8, 0, 2);
    brush.fillStyle = ink.secondary;
    paintBlock(brush, secondary, x, set.secondaryTop, align);
  }
  brush.restore();
}

function outlineRows(brush: Brush, { rows, size, pitch }: Block, x: number, top: number, align: CanvasTextAlign): void {
  brush.textAlign = align;
  brush.strokeStyle = '#000000';
  brush.lineWidth = 4;
  brush.lineJoin = 'round';
  // The baseline is 0.36 of the size below the middle of its row: with a size of 100 and a pitch
  // of 112, the first is 92 under the top and the second 204.
  for (const [index, row] of rows.entries()) brush.strokeText(row, x, top + index * pitch + pitch / 2 + 0.36 * size);
}

/** Lets through what has been typed, and sets a caret at its end. */
function typeOut(brush: Brush, { typed, accent }: TitleLook, { area, title, titleTop }: SetTitle): void {
  // A share of the width, not of the letters: at 0.5, words from 34 to 434 are shown up to 234.
  // All rows and the second text are uncovered together.
  const edge = area.left + area.width * (typed ?? 1);
  const height = blockHeight(title);
  // Painted before the clip, as it stands 6 beyond the edge and would be cut away.
  paintPanel(brush, accent, [edge + 6, titleTop + 0.1 * height, 5, 0.8 * height], 2);
  brush.beginPath();
  // The 40 to the left, above and below leave room for shadow and glow. On the right the cut is
  // sharp, so that no letter shows before its time.
  brush.rect(area.left - 40, area.top - 40, edge - area.left + 40, area.height + 80);
  brush.clip();
}
