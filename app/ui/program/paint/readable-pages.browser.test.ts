/*
 * Measures the contrast of the pages' words on the shipped backgrounds and lists each pair that
 * falls below `READABLE`. `shippedGrounds` paints the backgrounds one by one into a small canvas
 * and yields their pixels. Two pages rank them by their lowest contrast, and then all pages are
 * tried on the hardest, which saves measuring every pair.
 */
import { expect, test } from 'vitest';
import { READABLE } from '../../../shared/contrast.ts';
import { motionBackgroundPresets } from '../../library/model/motion-backgrounds.ts';
import { proceduralBackgroundPresets, proceduralShaderParams } from '../../library/model/procedural-backgrounds.ts';
import { contrastOfPage } from '../../testing/page-contrast.ts';
import { loadFaces } from '../looks/faces.ts';
import { paintGround } from '../looks/ground.ts';
import { ShaderRenderer } from '../media/shader-renderer.ts';
import { behindWords } from '../model/procedural.ts';
import { sceneOf } from '../scene/scene.ts';
import { pages } from '../testing/pages.ts';

/**
 * A twentieth of 1920 by 1080, in the same proportions.
 */
const [width, height] = [96, 54];

/** Every background that is shipped as a recipe: patterns as they move, and painted ones. */
function* shippedGrounds(): Generator<{ readonly name: string; readonly ground: ImageData }> {
  const renderer = ShaderRenderer.open();
  const brush = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!renderer || !brush) throw new Error('This browser draws no patterns');
  for (const preset of proceduralBackgroundPresets) {
    const params = behindWords(proceduralShaderParams(preset));
    // The time is fixed, so a moving pattern is measured in the same state with each run.
    renderer.draw([{ style: preset.shaderStyle, params, time: 20, width, height }]);
    brush.drawImage(renderer.canvas, 0, 0);
    // `getImageData` copies the pixels, so the brush can go on to the next background.
    yield { name: `${preset.category}, ${preset.name}`, ground: brush.getImageData(0, 0, width, height) };
  }
  // Only now, as the patterns above are drawn in pixels of the canvas, while `paintGround` is
  // given a size of 1920 by 1080.
  brush.scale(width / 1920, height / 1080);
  for (const { name, id: style, color } of motionBackgroundPresets) {
    paintGround(brush, { kind: 'ground', style, color, strength: 1 }, { width: 1920, height: 1080 });
    yield { name, ground: brush.getImageData(0, 0, width, height) };
  }
}

/** Two pages are tried on all backgrounds, and every page on those that are the hardest for them. */
const HARDEST = 20;

test('every page can be read on every background', async () => {
  await loadFaces();
  const trials = pages.flatMap(({ name, program }) =>
    sceneOf(program).flatMap((part) => (part.kind === 'text' ? { name, contrastOn: contrastOfPage(part) } : [])),
  );
  const both = trials.filter(({ name }) => /^(Amazing Grace|Matthew 5:1-12), as shipped/.test(name));
  const grounds = [...shippedGrounds()].map((one) => ({
    ...one,
    least: Math.min(...both.map(({ contrastOn }) => contrastOn(one.ground))),
  }));
  const hardest = grounds.sort((one, other) => one.least - other.least).slice(0, HARDEST);
  // The negated comparison also catches a contrast that is not a number.
  const faint = hardest.flatMap(({ name: on, ground }) =>
    trials
      .map(({ name, contrastOn }) => ({ name, contrast: contrastOn(ground) }))
      .filter(({ contrast }) => !(contrast >= READABLE))
      .map(({ name, contrast }) => `${name} on ${on}: ${contrast.toFixed(2)}`),
  );
  // Were no page found by its name, each `least` would be Infinity and the ranking would mean
  // nothing.
  expect(both).toHaveLength(2);
  expect(faint).toEqual([]);
});
