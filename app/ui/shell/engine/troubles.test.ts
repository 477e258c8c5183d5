import { expect, test } from 'vitest';
import type { Trouble } from '../model/trouble.ts';
import { Troubles } from './troubles.ts';

test('what two report in the same words is told once, until both have taken it back', () => {
  const mute: Trouble = { sentence: 'Vocals has no sound', tone: 'error' };
  const dark: Trouble = { sentence: 'Program is dark', tone: 'warn' };
  const { standing, tell } = new Troubles();
  tell('program', [dark]);
  tell('inputs', [mute, { ...mute }]);
  tell('desk', [mute]);
  expect(standing.get()).toEqual([mute, dark]);
  tell('inputs', []);
  expect(standing.get()).toEqual([mute, dark]);
  tell('desk', []);
  expect(standing.get()).toEqual([dark]);
});
