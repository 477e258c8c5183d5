import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { draw } from '../../testing/draw.ts';
import { composed, ground, kinds } from '../gallery/scenes.ts';
import { livePictures } from '../media/live-pictures.ts';
import type { CompositeLayerKind } from '../model/layer.ts';
import { pictureOf } from '../scene/picture.ts';
import { Stage } from '../stage/stage.tsx';
import { PicturePainter } from './picture-painter.ts';

const [width, height] = [480, 270];
/** Of 255. Letters are smoothed a little otherwise on a page than on a canvas. */
const TOLERATED = 32;

function pixelsOf(image: CanvasImageSource): Uint8ClampedArray {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('This browser has no canvas');
  context.drawImage(image, 0, 0, width, height);
  return context.getImageData(0, 0, width, height).data;
}

async function photographed(element: Element): Promise<Uint8ClampedArray> {
  const base64 = await page.screenshot({ element, save: false });
  const image = new Image();
  image.src = `data:image/png;base64,${base64}`;
  await image.decode();
  return pixelsOf(image);
}

/** The share of pixels that differ, in percent. */
function difference(a: Uint8ClampedArray, b: Uint8ClampedArray): number {
  let differing = 0;
  for (let at = 0; at < a.length; at += 4) {
    const far = [0, 1, 2].some((part) => Math.abs((a[at + part] ?? 0) - (b[at + part] ?? 0)) > TOLERATED);
    if (far) differing += 1;
  }
  return (100 * differing) / (width * height);
}

test.each(Object.keys(kinds) as CompositeLayerKind[])('monitors and stream show the same %s', async (kind) => {
  await page.viewport(width, height);
  const own = kinds[kind];
  const program = composed(kind === 'background' ? [own] : [ground({ backgroundStyle: 'prism' }), own]);
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('This browser has no canvas');
  draw(
    <div className="screen" style={{ position: 'fixed', inset: 0 }}>
      <Stage program={program} surface={kind} />
    </div>,
  );
  await document.fonts.ready;
  const painter = new PicturePainter((layerId) => livePictures.find(kind, layerId));
  const screen = document.querySelector('.screen') as Element;
  await expect
    .poll(async () => {
      painter.paint(context, pictureOf(program, { now: Date.now(), shownSince: 0 }));
      return difference(pixelsOf(canvas), await photographed(screen));
    })
    .toBeLessThan(1);
  // Two black pictures would be the same as well.
  expect(new Set(pixelsOf(canvas)).size).toBeGreaterThan(20);
});
