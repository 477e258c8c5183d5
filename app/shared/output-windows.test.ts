import { expect, test } from 'vitest';
import { isOutputWindowLayout, outputKey } from './output-windows.ts';

const ORIGIN = 'https://console.test';

test.each([
  ['/?output=program&app=v51', 'program'],
  ['/?output=program&channel=output-aux&code=123456', 'channel:output-aux'],
  ['/?output=program&receiver=stage&code=123456', 'receiver:stage'],
  ['/?receiver=clean', 'receiver:clean'],
  ['/?output=program&receiver=other', 'program'],
  ['/', undefined],
  ['/admin?output=program', undefined],
  ['https://elsewhere.test/?output=program', undefined],
])('%s shows %s', (address, key) => expect(outputKey(new URL(address, ORIGIN), ORIGIN)).toBe(key));

const layout = {
  key: 'program',
  bounds: { x: -1920, y: 0, width: 1920, height: 1080 },
  displayId: '2',
  fullscreen: true,
  maximized: false,
};

test.each([
  ['a window left of the main screen', layout, true],
  ['a channel', { ...layout, key: 'channel:output-aux-4' }, true],
  ['a window too narrow to find', { ...layout, bounds: { ...layout.bounds, width: 99 } }, false],
  ['half a pixel', { ...layout, bounds: { ...layout.bounds, x: 0.5 } }, false],
  ['an unknown member', { ...layout, zoom: 2 }, false],
  ['a key of another kind', { ...layout, key: 'receiver:main' }, false],
])('%s', (_, value, valid) => expect(isOutputWindowLayout(value)).toBe(valid));
