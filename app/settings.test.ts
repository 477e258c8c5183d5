import { expect, test } from 'vitest';
import { portProblem } from './settings.ts';

test.each([
  [{}, undefined],
  [{ PORT: '', CORVELLAN_HTTPS_PORT: '0' }, undefined],
  [{ PORT: 'abc' }, 'PORT must be a number from 0 to 65535, and is “abc”.'],
  [{ PORT: '80', CORVELLAN_ENCODER_PORT: '65536' }, expect.stringContaining('CORVELLAN_ENCODER_PORT')],
])('of %j is said: %s', (variables, sentence) => expect(portProblem(variables)).toEqual(sentence));
