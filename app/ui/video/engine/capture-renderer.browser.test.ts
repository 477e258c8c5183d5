import { expect, test } from 'vitest';
import { defaultBackgroundRemoval } from '../model/background-removal.ts';
import { type ColorGrade, defaultColorGrade } from '../model/color-grade.ts';
import { bakeColorStack } from '../model/color-stack.ts';
import { gradeColor } from '../model/grade-color.ts';
import { bakeGradeCurves, gradeCurveKeys, isChannelCurve } from '../model/grade-curves.ts';
import { type Cube, sampleLut } from '../model/lut.ts';
import type { PersonMask } from '../model/person-mask.ts';
import { eachChannel, type Rgb } from '../model/rgb.ts';
import type { Treatment } from '../model/treatment.ts';
import { captureRenderer } from './capture-renderer.ts';

async function treated(
  pixels: readonly (readonly number[])[],
  treatment: Treatment,
  mask?: PersonMask,
): Promise<number[][]> {
  const source = await createImageBitmap(new ImageData(new Uint8ClampedArray(pixels.flat()), pixels.length));
  const brush = new OffscreenCanvas(pixels.length, 1).getContext('2d');
  if (!brush) throw new Error('This browser has no canvas');
  brush.drawImage(captureRenderer().render(source, treatment, mask), 0, 0);
  const { data } = brush.getImageData(0, 0, pixels.length, 1);
  return pixels.map((_, at) => [...data.slice(4 * at, 4 * at + 4)]);
}

const levels = [0, 37, 90, 141, 200, 255];
const chart = levels.flatMap((red) => levels.flatMap((green) => levels.map((blue) => [red, green, blue, 255])));

/** The largest difference over the chart, of 255. */
async function apart(treatment: Treatment, onProcessor: (color: Rgb) => Rgb): Promise<number> {
  const drawn = await treated(chart, treatment);
  const differences = chart.flatMap((given, at) =>
    onProcessor(eachChannel((c) => (given[c] ?? 0) / 255)).map((level, c) => 255 * level - (drawn[at]?.[c] ?? 0)),
  );
  return Math.max(...differences.map(Math.abs));
}

const none = defaultColorGrade();
const everything: ColorGrade = {
  ...none,
  strength: 0.9,
  exposure: 0.2,
  contrast: 1.1,
  pivot: 0.4,
  saturation: 0.9,
  temperature: 0.3,
  tint: -0.2,
  wheels: {
    lift: { rgb: [0.1, 0, -0.1], master: 0.1 },
    gamma: { rgb: [0, 0.2, -0.2], master: -0.1 },
    gain: { rgb: [-0.1, 0, 0.1], master: -0.1 },
    offset: { rgb: [0, -0.05, 0.05], master: 0.02 },
  },
  curves: gradeCurveKeys.reduce(
    (curves, key, row) => {
      const [first, last] = none.curves[key];
      const bend = { x: 0.5, y: 0.5 + (row % 2 ? -1 : 1) * (isChannelCurve(key) ? 0.08 : 0.01 * row) };
      return Object.assign(curves, { [key]: [first, bend, last] });
    },
    { ...none.curves },
  ),
};

test('the processor grades as the shader does, with every control turned', async () => {
  const curves = bakeGradeCurves(everything);
  expect(await apart({ grade: everything }, (color) => gradeColor(everything, curves, color))).toBeLessThan(1);
  expect(await apart({ grade: everything }, (color) => color)).toBeGreaterThan(30);
});

test('the processor looks a color up as the shader does, also outside the domain', async () => {
  const baked = bakeColorStack([{ grade: everything }]);
  const cube: Cube = { ...baked, domainMin: [0.1, 0, -1], domainMax: [0.7, 2, 1], strength: 0.8 };
  expect(await apart({ cube }, (color) => sampleLut(cube, color))).toBeLessThan(1);
});

const key = { ...defaultBackgroundRemoval(), mode: 'chroma' } as const;
const near = (pixel: readonly number[]) => pixel.map((level) => expect.closeTo(level, -0.7));

test.each<[string, Treatment, number[], number[]]>([
  ['the wall goes', { removal: key }, [20, 230, 30, 255], [0, 0, 0, 0]],
  ['a face stays as it is', { removal: key }, [224, 172, 140, 255], [224, 172, 140, 255]],
  ['an edge loses its green', { removal: { ...key, spill: 1 } }, [60, 200, 60, 255], [60, 131, 60, 130]],
  ['a grey key tells dark from light', { removal: { ...key, color: '#808080' } }, [0, 0, 0, 255], [0, 0, 0, 255]],
  [
    'a soft edge is graded as its color',
    { grade: { ...none, contrast: 2 } },
    [160, 160, 160, 128],
    [192, 192, 192, 128],
  ],
  ['without a mask nobody is cut', { removal: { ...key, mode: 'ai' } }, [0, 255, 0, 255], [0, 255, 0, 255]],
])('%s', async (_, treatment, given, wanted) => expect(await treated([given], treatment)).toEqual([near(wanted)]));

test('a mask keeps the person', async () => {
  const white = [255, 255, 255, 255];
  const mask = { bytes: Uint8Array.of(0, 128, 255), width: 3, height: 1, at: 0 };
  const drawn = await treated([white, white, white], { removal: { ...key, mode: 'ai' } }, mask);
  expect(drawn.map((pixel) => pixel[3])).toEqual(near([0, 130, 255]));
});
