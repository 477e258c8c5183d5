import { singerSigns } from '../../queue/model/singer-role.ts';
import type { TextFace, TextSlide } from '../scene/scene.ts';
import { type Brush, throwShadow } from './brush.ts';
import { measureFace } from './faces.ts';
import { layOutText, type PlacedLine, type PlacedRow, type TextLayout } from './text-layout.ts';
import { setFace } from './words.ts';

const rightToLeft = /^\P{L}*[\p{Script=Hebrew}\p{Script=Arabic}\p{Script=Syriac}\p{Script=Thaana}]/u;

/** Far enough to the side for words to be out of sight. */
const ASIDE = 4000;

/** Paints on the whole picture what the page shows as text. */
export function paintTextSlide(brush: Brush, slide: TextSlide): void {
  const layout = layOutText(slide, measureFace);
  brush.textAlign = slide.align;
  // Only the shadow: that of a row would lie on the row above it.
  brush.save();
  brush.translate(-ASIDE, 0);
  throwShadow(brush, 'rgb(0 0 0 / 0.8)', 20, ASIDE, 3);
  paintWords(brush, slide, layout);
  brush.restore();
  paintWords(brush, slide, layout);
}

function paintWords(brush: Brush, slide: TextSlide, layout: TextLayout): void {
  const x = layout.left + { left: 0, center: 0.5, right: 1 }[slide.align] * layout.width;
  brush.fillStyle = slide.headingColor;
  for (const row of layout.heading) paintRow(brush, row, slide.headingFace, x);
  brush.fillStyle = slide.color;
  for (const line of layout.lines) {
    for (const row of line.rows) paintRow(brush, row, slide.face, x);
    paintSinger(brush, line, slide, x);
  }
}

function paintRow(brush: Brush, { text, baseline, size }: PlacedRow, face: TextFace, x: number): void {
  setFace(brush, face, size);
  brush.direction = rightToLeft.test(text) ? 'rtl' : 'ltr';
  brush.fillText(text, x, baseline);
}

/** Before the first word of a line. */
function paintSinger(brush: Brush, { singer, rows: [first] }: PlacedLine, slide: TextSlide, x: number): void {
  if (!singer || !first) return;
  const { size, baseline, text } = first;
  const width = measureFace(text, slide.face) * size;
  const start = x - { left: 0, center: 0.5, right: 1 }[slide.align] * width;
  brush.save();
  brush.globalAlpha = 0.6;
  brush.translate(start - 1.2 * size, baseline - 0.69 * size);
  brush.scale((0.75 * size) / 24, (0.75 * size) / 24);
  brush.strokeStyle = slide.color;
  brush.lineWidth = 2;
  brush.lineCap = 'round';
  brush.lineJoin = 'round';
  brush.stroke(new Path2D(singerSigns[singer]));
  brush.restore();
}
