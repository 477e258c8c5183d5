import { expect, test } from 'vitest';
import { fittedBlock } from './words.ts';

const face = { family: 'sans-serif', weight: 700, italic: false };
const room = { width: 1050, height: 210 };

test('a long question breaks between its words', () => {
  const question = 'Which of the prophets was swallowed by a great fish while fleeing from Nineveh towards Tarshish?';
  const { rows } = fittedBlock(question, face, 54, room);
  expect(rows.length).toBeGreaterThan(1);
  expect(rows.join(' ')).toBe(question);
});

test('a word that is wider than the line comes in pieces, and can still be read', () => {
  const { rows, size, width } = fittedBlock('w'.repeat(150), face, 54, room);
  expect(rows.join('')).toBe('w'.repeat(150));
  expect(size).toBeGreaterThan(24);
  expect(width).toBeLessThanOrEqual(room.width);
});
