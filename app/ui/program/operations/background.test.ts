import { expect, test } from 'vitest';
import { openTestShell } from '../../testing/shell.ts';
import { defaultColorGrade } from '../../video/model/color-grade.ts';
import { programState } from '../model/derived.ts';
import { backgroundPreset } from '../model/program-background.ts';
import { chooseBackgroundPreset, chooseCameraBackground, treatBackground } from './background.ts';

const pattern = backgroundPreset('space-galaxy-1');

test('a new pattern comes as it is, without what was done to the camera before it', () => {
  const { shell } = openTestShell();
  shell.run(chooseBackgroundPreset, pattern);
  const fresh = programState(shell.state).programBackground;
  shell.run(chooseCameraBackground, { deviceId: 'pulpit', label: 'Pulpit' });
  shell.run(treatBackground, { colorGrade: { ...defaultColorGrade(), saturation: 0 } });
  shell.run(chooseBackgroundPreset, pattern);
  expect(programState(shell.state).programBackground).toEqual(fresh);
});
