import { expect, test } from 'vitest';
import { Refusal } from './refusal.ts';

class Busy extends Refusal {}

test('a refusal is known by its name, a kind of refusal only by its class', () => {
  const fromTheBridge = Object.assign(new Error('No'), { name: 'Refusal' });
  const problems: readonly unknown[] = [new Busy('No'), new Refusal('No'), fromTheBridge, new Error('No'), null];
  expect(problems.map((problem) => problem instanceof Refusal)).toEqual([true, true, true, false, false]);
  expect(problems.map((problem) => problem instanceof Busy)).toEqual([true, false, false, false, false]);
});
