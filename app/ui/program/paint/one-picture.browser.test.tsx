/*
 * Holds the two ways of showing a program against each other: the page that OutputStage builds,
 * and the canvas that ProgramPainter paints. Both are brought to the same size as plain pixels,
 * and the share of those that differ must stay small. A last test needs no page: it measures on a
 * canvas alone that a layer's blur scales with the layer.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { draw } from '../../testing/draw.ts';
import { colorScenes } from '../gallery/color-scenes.ts';
import { composed, glassScenes, ground, groups, kinds, type Shown, sample, sampleImage } from '../gallery/scenes.ts';
import { defaultTimer } from '../model/timer.ts';
import { pictureOf } from '../scene/picture.ts';
import { OutputStage } from '../stage/stage.tsx';
import { PicturePainter } from './picture-painter.ts';
import { ProgramPainter } from './program-painter.ts';

const [width, height] = [480, 270];
/** Of 255. Letters are smoothed a little otherwise on a page than on a canvas. */
const TOLERATED = 32;

function pixelsOf(image: CanvasImageSource): Uint8ClampedArray {
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!context) throw new Error('This browser has no canvas');
  // Scales as well, so a screenshot with more pixels than the viewport can still be compared one
  // to one.
  context.drawImage(image, 0, 0, width, height);
  return context.getImageData(0, 0, width, height).data;
}

async function photographed(element: Element): Promise<Uint8ClampedArray> {
  const base64 = await page.screenshot({ element, save: false });
  const image = new Image();
  image.src = `data:image/png;base64,${base64}`;
  // Drawn before it is decoded, the image could leave the canvas empty.
  await image.decode();
  return pixelsOf(image);
}

/** The share of pixels that differ, in percent. */
function difference(a: Uint8ClampedArray, b: Uint8ClampedArray): number {
  let differing = 0;
  for (let at = 0; at < a.length; at += 4) {
    // One colour that is too far off is enough to count the pixel. Alpha is left out.
    const far = [0, 1, 2].some((part) => Math.abs((a[at + part] ?? 0) - (b[at + part] ?? 0)) > TOLERATED);
    if (far) differing += 1;
  }
  // Of 129,600 pixels, 1296 make one percent.
  return (100 * differing) / (width * height);
}

const golden: readonly Shown[] = [
  ...Object.values(kinds).map((layer) => ({
    name: layer.kind,
    program: composed(layer.kind === 'background' ? [layer] : [ground({ backgroundStyle: 'prism' }), layer]),
  })),
  ...(groups[0]?.scenes.slice(0, 2) ?? []),
  ...glassScenes.slice(0, 3),
  ...colorScenes,
  {
    name: 'glass over all of a photo',
    program: composed([
      ground({ importedSource: sampleImage, importedMediaType: 'image' }),
      sample('countdown', { effect: 'glass', timer: { ...defaultTimer(), widthPercent: 100, heightPercent: 100 } }),
    ]),
  },
];

test.each(golden)('screens and stream show the same $name', async ({ name, program }) => {
  // As large as the canvas, so that the layout of the page and the painting have the same
  // measures.
  await page.viewport(width, height);
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d');
  if (!context) throw new Error('This browser has no canvas');
  draw(
    <div className="screen" style={{ position: 'fixed', inset: 0 }}>
      <OutputStage program={program} surface={name} />
    </div>,
  );
  await document.fonts.ready;
  const painter = new ProgramPainter('stream');
  onTestFinished(() => painter.close());
  const screen = document.querySelector('.screen') as Element;
  await expect
    .poll(async () => {
      // Painted anew for each try, since pictures may arrive late. The 100 below is over either
      // limit, so the poll goes on until there is something to compare.
      painter.drawProgramOutput(context, program, Date.now());
      // Two black pictures would be the same as well.
      if (new Set(pixelsOf(canvas)).size <= 20) return 100;
      return difference(pixelsOf(canvas), await photographed(screen));
    })
    // A page that is shown this small blurs sharp lines more coarsely than a canvas does.
    .toBeLessThan(glassScenes.some((scene) => scene.name === name) ? 2 : 1);
});

test('the blur of a camera shrinks with its layer, as on the page', () => {
  const lens = Object.assign(document.createElement('canvas'), { width: 64, height: 36 }).getContext('2d');
  const brush = new OffscreenCanvas(1920, 1080).getContext('2d');
  if (!lens || !brush) throw new Error('This browser has no canvas');
  Object.assign(lens, { fillStyle: 'white' }).fillRect(0, 0, 64, 36);
  // The edge lies at 32 of 64, in the middle of the camera's picture. With the layer centred, it
  // stays at x = 960 whatever the scale.
  Object.assign(lens, { fillStyle: 'black' }).fillRect(0, 0, 32, 36);
  /** The grey pixels where black meets white. */
  const edgeAt = (scale: number): number => {
    const camera = sample('video-feed', { layerBlur: 20, scale, x: 0, y: 0, opacity: 100, effect: 'none' });
    new PicturePainter(() => lens.canvas).paint(brush, pictureOf(composed([camera]), { now: 0, shownSince: 0 }));
    // One row of 200 pixels around that edge. Every fourth byte is a red one, and those neither
    // nearly black nor nearly white give the width of the blur.
    return brush.getImageData(860, 540, 200, 1).data.filter((red, at) => at % 4 === 0 && red > 30 && red < 225).length;
  };
  // An edge 60 pixels wide at full size must be about 30 at half. A blur that ignored the scale
  // would give a ratio near 1.
  expect(edgeAt(50) / edgeAt(100)).toBeCloseTo(0.5, 1);
});
