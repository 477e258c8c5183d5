/*
 * Checks that isServiceRunning follows a production from opening through the mixer's start to its
 * close. The entrance area has to be passed in, because its start hook registers the shell.
 */
import { expect, test } from 'vitest';
import { changeMixer } from '../../mixer/operations/change-mixer.ts';
import { openTestProduction } from '../../testing/production.ts';
import { entrance } from '../index.ts';
import { isServiceRunning } from './running-service.ts';

test('a production is at work from its first sound until it ends', () => {
  const { shell, close } = openTestProduction([entrance]);
  expect(isServiceRunning()).toBe(false);
  shell.run(changeMixer, { running: true });
  expect(isServiceRunning()).toBe(true);
  close();
  expect(isServiceRunning()).toBe(false);
});
