import { expect, test } from 'vitest';
import { effectCategory, layerEffectCategories } from './layer-effects.ts';
import { motionBackgroundPresets } from './motion-backgrounds.ts';
import { proceduralBackgroundPresets, proceduralShaderParams } from './procedural-backgrounds.ts';
import { titleTemplates } from './title-templates.ts';

// Saved projects and remote controls name an entry by its id: neither ids nor looks may move.
test.each([
  [0, 'worship-heaven-clouds-1', 'Heaven Clouds 01', ['#f6c85f', '#72a6ff', '#fdf9ff']],
  [1, 'worship-golden-heaven-2', 'Golden Heaven 02', ['#f7c85f', '#74a5ff', '#fff8ff']],
  [25, 'cinematic-3d-glory-cross-1', '3D Glory Cross 01', ['#f6c85f', '#131623', '#ff7892']],
  [439, 'patriotic-freedom-sky-20', 'Freedom Sky 20', ['#849dff', '#ff3e69', '#f9fbff']],
])('background %i is %s', (place, id, name, colors) => {
  const preset = proceduralBackgroundPresets[place];
  expect(preset).toMatchObject({ id, name });
  expect([preset?.color1, preset?.color2, preset?.color3]).toEqual(colors);
});

test('a background moves as its place says', () => {
  const [glory] = proceduralBackgroundPresets.filter(({ category }) => category === 'Cinematic');
  const params = glory && proceduralShaderParams(glory);
  expect(params).toMatchObject({ direction: 23, rotation: 11, particleCount: 56, randomSeed: 138, blur: 1.2 });
  expect(params?.wind).toBeCloseTo(-0.16);
  expect(params?.speed).toBeCloseTo(0.43);
});

test('title templates keep their ids and looks', () => {
  expect(titleTemplates).toHaveLength(1460);
  expect(new Set(titleTemplates.map(({ id }) => id)).size).toBe(1460);
  expect(titleTemplates[0]).toMatchObject({
    id: 'lower-thirds-speaker-name-1',
    name: 'Speaker Name Clean Broadcast 01',
    animation: 'shimmer',
    difficulty: 'Advanced',
    color1: '#70a7ff',
    color2: '#42d392',
    tags: ['Lower Thirds', 'Speaker Name', 'Clean Broadcast', 'Camera', 'Ocean', 'glow', 'lower-third'],
  });
  expect(titleTemplates[1]).toMatchObject({ theme: 'Sunset', shape: 'Heart', effect: 'shadow', color2: '#f7c85f' });
  expect(titleTemplates.find(({ id }) => id === 'title-cards-opening-title-1')).toMatchObject({
    theme: 'Nature',
    shape: 'Microphone',
    effect: 'Soft Glow',
  });
});

test('an effect stands in one group, and an unknown one in none', () => {
  const all = layerEffectCategories.flatMap(({ effects }) => effects);
  expect(new Set(all).size).toBe(all.length);
  expect(['glow', 'God Rays', 'Glitch'].map(effectCategory)).toEqual(['Basic', 'Atmospheric Effects', 'Dynamic']);
  expect(new Set(motionBackgroundPresets.map(({ name }) => name)).size).toBe(60);
});
