import { expect, test } from 'vitest';
import { readPrompt } from './prompt.ts';

test.each([
  ['fire', 'Revival Stage Fire'],
  ['a baptism', 'Baptism Light Well'],
  ['water', 'Deep Waters'],
  ['stars', 'Heaven Star Chamber'],
])('the prompt “%s” brings %s', (prompt, name) =>
  expect(readPrompt(prompt)).toMatchObject({ kind: 'background', preset: { name } }),
);
