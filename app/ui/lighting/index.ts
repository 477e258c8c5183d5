import type { Area } from '../shell/area.ts';
import { keepSections } from '../shell/kept-section.ts';
import { emptyLighting, emptyLightingPlayback } from './model/sections.ts';

/** The lighting console. Its shows travel with projects. */
export const lighting: Area = {
  name: 'lighting',
  start: keepSections([
    { key: 'lighting', empty: emptyLighting },
    { key: 'lighting-playback', empty: emptyLightingPlayback },
  ]),
};
