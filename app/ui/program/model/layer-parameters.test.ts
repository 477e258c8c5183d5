/*
 * Tests how keyframes give a layer its values over time, how a change by hand shifts an animation,
 * and how parameters are converted and filled in. Cases for fitting pictures and for telling
 * images from videos follow. Most layers here are variants of one starter layer.
 */
import { expect, test } from 'vitest';
import { type Keyframe, type KeyframeParameter, keyframeValueAt } from './keyframe.ts';
import type { CompositeLayer } from './layer.ts';
import { fitRect, hasImportedImage, hasImportedVideo } from './layer-media.ts';
import {
  applyKeyframes,
  applyLayerTransformDelta,
  layerParameterValue,
  setLayerParameter,
} from './layer-parameters.ts';
import { starterCompositeLayers } from './starter.ts';

const [, , title] = starterCompositeLayers;
/**
 * Ids are made from parameter and time, so two points of one parameter need different times.
 */
const keyed = (parameter: KeyframeParameter, ...points: [number, Keyframe['value']][]): readonly Keyframe[] =>
  points.map(([time, value]) => ({ id: `${parameter}-${time}`, parameter, time, value }));

// At 1.5 a quarter of the way from 1 to 3 is done, hence 25. A step at exactly 5 still gives
// 'fade', because the keyframe at 5 counts as the next one until the time has passed it.
test.each<[string, readonly Keyframe[], Parameters<typeof keyframeValueAt>[2], number, Keyframe['value']]>([
  ['holds the first value before it', keyed('opacity', [1, 0], [3, 100]), 'number', 0, 0],
  ['moves evenly', keyed('opacity', [1, 0], [3, 100]), 'number', 1.5, 25],
  ['holds the last value after it', keyed('opacity', [1, 0], [3, 100]), 'number', 9, 100],
  ['goes through the middle one', keyed('opacity', [0, 0], [1, 10], [2, 5]), 'number', 1.5, 7.5],
  ['blends colours', keyed('color', [0, '#000000'], [1, '#ffffff']), 'color', 0.5, '#808080'],
  ['steps from a colour to a word half way', keyed('color', [0, '#000000'], [1, 'red']), 'color', 0.5, 'red'],
  ['keeps a step at the next keyframe', keyed('motion', [0, 'fade'], [5, 'slide'], [10, 'zoom']), 'step', 5, 'fade'],
  ['steps just after it', keyed('motion', [0, 'fade'], [5, 'slide'], [10, 'zoom']), 'step', 5.01, 'slide'],
])('a keyframed value %s', (_, keyframes, type, time, value) =>
  expect(keyframeValueAt(keyframes, time, type)).toBe(value),
);

test('a layer that is moved or scaled by hand takes its whole animation along', () => {
  const base: CompositeLayer = {
    ...title,
    x: 0,
    scale: 50,
    keyframes: [...keyed('x', [0, 0], [10, 20]), ...keyed('scale', [0, 50], [10, 100]), ...keyed('opacity', [0, 9])],
  };
  // Half way through, x is 10 and the scale 75, unlike the stored 0 and 50. Changes are measured
  // from these shown values.
  const shown = applyKeyframes(base, 5);
  expect([shown.x, shown.scale]).toEqual([10, 75]);
  // x is shifted by 20 - 10 = 10, while the scale is multiplied by 150 / 75 = 2. The stored values
  // and the keyframes of both go along; the opacity keeps its 9.
  const patch = applyLayerTransformDelta(base, shown, { x: 20, scale: 150 });
  expect([patch.x, patch.scale]).toEqual([10, 100]);
  expect(patch.keyframes?.map(({ value }) => value)).toEqual([10, 30, 100, 200, 9]);
  // Applied again at the same time, the patch yields just what the operator asked for.
  expect(applyKeyframes({ ...base, ...patch }, 5)).toMatchObject({ x: 20, scale: 150 });
  // From a shown scale of 0 no factor can be formed, so the difference is added: 0 + 40. Without
  // keyframes the patch carries none.
  expect(applyLayerTransformDelta({ ...title, scale: 0 }, { ...title, scale: 0 }, { scale: 40 })).toEqual({
    scale: 40,
  });
});

// The value is converted to the type of the parameter, whatever the caller passes.
test.each<[KeyframeParameter, Keyframe['value'], unknown]>([
  ['opacity', '12', 12],
  ['removeBackground', 1, true],
  ['content', 5, '5'],
])('%s keeps its type when it is set to %s', (parameter, value, stored) =>
  expect(setLayerParameter(title, parameter, value)[parameter]).toBe(stored),
);

test('a layer without a shadow of its own has the usual one', () => {
  expect(layerParameterValue(title, 'shadow')).toBe(64);
  // A shadow of 0 is a value of its own and must not fall back to 64.
  expect(layerParameterValue({ ...title, shadow: 0 }, 'shadow')).toBe(0);
});

// Contain scales by 1000 / 1920, which leaves 437.5 of the height free, half of it above. Cover
// scales by 1000 / 1080, and the width of 1777.8 overhangs by 388.9 on each side.
test.each([
  ['contain', { x: expect.closeTo(0), y: 218.75, width: expect.closeTo(1000), height: 562.5 }],
  ['cover', { x: expect.closeTo(-388.9, 1), y: 0, width: expect.closeTo(1777.8, 1), height: 1000 }],
  ['fill', { x: 0, y: 0, width: 1000, height: 1000 }],
] as const)('a wide picture in a square box: %s', (mode, rect) => {
  expect(fitRect({ width: 1920, height: 1080 }, { width: 1000, height: 1000 }, mode)).toEqual(rect);
  expect(fitRect({ width: 0, height: 1080 }, { width: 1000, height: 1000 }, mode)).toBeUndefined();
});

// The pairs tell whether the layer counts as an image and as a video. A blank address is neither,
// even with a stored type.
test.each<[string, Partial<CompositeLayer>, [image: boolean, video: boolean]]>([
  ['a web address may be both', { importedSource: 'https://example.org/a' }, [true, true]],
  ['its type decides', { importedSource: 'https://example.org/a', importedMediaType: 'image' }, [true, false]],
  ['blanks are no address', { importedSource: ' ', importedMediaType: 'image' }, [false, false]],
  ['inline data tell their type', { importedSource: 'data:image/png;base64,' }, [true, false]],
])('%s', (_, media, expected) => {
  const layer = { ...title, ...media };
  expect([hasImportedImage(layer), hasImportedVideo(layer)]).toEqual(expected);
});
