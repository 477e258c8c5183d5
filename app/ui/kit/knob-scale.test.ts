import { expect, test } from 'vitest';
import { positionOf, valueAt, wheelStep } from './knob-scale.ts';

const hertz = { min: 20, max: 20_000, step: 1, logarithmic: true };
const decibels = { min: -24, max: 24, step: 0.1 };
const cutoff = { min: 20, max: 18_000, step: 10, logarithmic: true };
const monoBass = { min: 0, max: 500, step: 1, logarithmic: true };

test.each([
  ['a logarithmic notch', hertz, 1000, -100, false, 1051],
  ['a fine one, downwards', hertz, 1000, 100, true, 995],
  ['a linear notch', decibels, 0, -100, false, 0.5],
  ['a fine one is a step', decibels, 0.2, -100, true, 0.3],
  ['a notch smaller than a step still moves', cutoff, 20, -100, false, 30],
  ['a scale from zero is linear', monoBass, 0, -100, false, 5],
  ['the end holds', decibels, 23.9, -100, false, 24],
  ['a sideways scroll is none', decibels, 0.123, 0, false, 0.123],
])('%s', (_, scale, value, deltaY, fine, after) => expect(wheelStep(scale, value, deltaY, fine)).toBe(after));

test.each([
  [hertz, 1000, 0.566],
  [monoBass, 125, 0.25],
])('a value and its position lead to each other', (scale, value, position) => {
  expect(positionOf(scale, value)).toBeCloseTo(position, 3);
  expect(valueAt(scale, positionOf(scale, value))).toBe(value);
});
