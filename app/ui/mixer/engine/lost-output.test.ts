import { expect, test } from 'vitest';
import { Signal } from '../../shell/signal.ts';
import type { AudioOutputDevice } from '../model/devices.ts';
import { tellOfLostOutput } from './lost-output.ts';

test('a monitor output that is wanted and missing is told until it is back, or off', () => {
  const speakers = { deviceId: 'speakers', label: 'Speakers' };
  const usual = { deviceId: 'default', label: 'Default' };
  const monitor = new Signal({ enabled: true, deviceId: 'speakers' });
  const outputs = new Signal<readonly AudioOutputDevice[]>([]);
  let told = 0;
  tellOfLostOutput(monitor, outputs, { tell: (_, troubles) => (told = troubles.length) });
  const toldWith = (...present: readonly AudioOutputDevice[]) => {
    outputs.set(present);
    return told;
  };
  expect([toldWith(), toldWith(usual), toldWith(usual, speakers), toldWith(usual)]).toEqual([0, 1, 0, 1]);
  monitor.change({ enabled: false });
  expect(told).toBe(0);
});
