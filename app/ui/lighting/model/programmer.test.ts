/*
 * Checks withColor on three lights at once: one that mixes colour, one with white and amber, and
 * one dimmer.
 */
import { expect, test } from 'vitest';
import { newLightingShow } from '../../../shared/lighting/show.ts';
import { light } from '../testing/rig.ts';
import { lightsOf, withColor } from './programmer.ts';

test('a picked colour puts out the white of lights that mix it, and leaves a lamp that has white alone', () => {
  const lamp = {
    id: 'lamp',
    name: 'Face light',
    footprint: 2,
    virtualIntensity: true,
    channels: [
      { attribute: 'white', coarse: 1, home: 0 },
      { attribute: 'amber', coarse: 2, home: 0 },
    ],
  } as const;
  const show = {
    ...newLightingShow(),
    profiles: [...newLightingShow().profiles, lamp],
    fixtures: [light('Wash', 'generic-4', 1), light('Face', 'lamp', 5), light('Pulpit', 'generic-dimmer', 9)],
  };
  // "#ff0033" becomes 255/255 = 1, 0 and 51/255 = 0.2. The dimmer has no colour to set, so it gets
  // no entry in the result.
  const before = { Wash: { white: 1 }, Face: { white: 0.8 } };
  expect(withColor(before, lightsOf(show, ['Wash', 'Face', 'Pulpit']), '#ff0033')).toEqual({
    Wash: { white: 0, red: 1, green: 0, blue: 0.2 },
    Face: { white: 0.8 },
  });
});
