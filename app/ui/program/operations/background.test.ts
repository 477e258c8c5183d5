import { expect, test } from 'vitest';
import { openTestShell } from '../../testing/shell.ts';
import { defaultBackgroundRemoval } from '../../video/model/background-removal.ts';
import { defaultColorGrade } from '../../video/model/color-grade.ts';
import { programState } from '../model/derived.ts';
import { backgroundPreset } from '../model/program-background.ts';
import { chooseBackgroundPreset, chooseCameraBackground, treatBackground } from './background.ts';
import { changeProgram } from './change-program.ts';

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

test('a camera comes back with its key, also after a snapshot that knew none, and another one comes as it is', () => {
  const { shell } = openTestShell();
  const { liveBackgroundSelection: saved } = shell.state.program;
  const removal = { ...defaultBackgroundRemoval(), mode: 'chroma' } as const;
  const shown = () => programState(shell.state).programBackground?.captureRemoval;
  const pulpit = { deviceId: 'pulpit', label: 'Pulpit' };
  shell.run(chooseCameraBackground, pulpit);
  shell.run(treatBackground, { removal });
  shell.run((state) => changeProgram(state, { liveBackgroundSelection: saved }));
  shell.run(chooseCameraBackground, { deviceId: 'choir', label: 'Choir' });
  expect(shown()).toBeUndefined();
  shell.run(chooseCameraBackground, pulpit);
  expect(shown()).toEqual(removal);
});
