import { expect, test } from 'vitest';
import { pictureHeight, sceneOf, type TextSlide } from '../scene/scene.ts';
import { pages } from '../testing/pages.ts';
import { loadFaces, measureFace } from './faces.ts';
import { layOutText } from './text-layout.ts';

async function laidOut() {
  await loadFaces();
  return pages.map(({ name, program }) => {
    const slide = sceneOf(program).at(-1) as TextSlide;
    return { name, slide, layout: layOutText(slide, measureFace) };
  });
}

test('no line is broken that has room', async () => {
  const broken = (await laidOut()).flatMap(({ name, slide, layout }) => {
    /** In letters of full size, of the column's width. */
    const lengths = slide.lines.map(({ text }) => (measureFace(text, slide.face) * slide.size) / layout.width);
    const isSung = slide.form === 'page';
    const allHaveRoom = Math.max(...lengths) < (isSung ? 1.33 : 1.1);
    return layout.lines
      .filter(({ rows }, at) => rows.length > 1 && (allHaveRoom || (isSung && (lengths[at] ?? 0) < 1.1)))
      .map(({ rows }) => `${name}: ${rows.map(({ text }) => text).join(' / ')}`);
  });
  expect(broken).toEqual([]);
});

test('nothing that is sung or read is cut off', async () => {
  const cut = (await laidOut()).filter(({ slide, layout }) => {
    const rows = layout.lines.flatMap((line) => line.rows);
    const isWhole = rows.map(({ text }) => text).join(' ') === slide.lines.map(({ text }) => text).join(' ');
    const fits = rows.every(({ text, size }) => measureFace(text, slide.face) * size < layout.width + 1);
    const isInside = [...layout.heading, ...rows].every(
      ({ baseline, size }) => baseline > size && baseline + 0.3 * size < pictureHeight,
    );
    return !(isWhole && fits && isInside);
  });
  expect(cut.map(({ name }) => name)).toEqual([]);
});
