import { expect, test } from 'vitest';
import { passwordPolicyMessage } from './password-policy.ts';

test.each([
  ['no text', undefined, 'Use at least 8 characters.'],
  ['seven characters', 'Abc-123', 'Use at least 8 characters.'],
  ['129 characters', `Aa1-${'x'.repeat(125)}`, 'Use no more than 128 characters.'],
  ['a blank is no special character', 'Sunday 2026', 'Add one special character.'],
  ['lower case only', 'hallelujah', 'Add one uppercase letter, one number, one special character.'],
  ['a letter with an accent is one', 'Sundaé2026', ''],
  ['good', 'Sunday-2026', ''],
])('%s', (_, password, message) => expect(passwordPolicyMessage(password)).toBe(message));
