import type { Area } from '../shell/area.ts';
import { keepSection } from '../shell/engine/kept-section.ts';
import { startAll } from '../shell/engine/start-all.ts';
import { emptyLighting, emptyLightingPlayback, newProjectLighting, newProjectPlayback } from './model/sections.ts';

/** The lighting console. Its shows travel with projects. */
export const lighting: Area = {
  name: 'lighting',
  start: startAll(
    keepSection({ key: 'lighting', empty: emptyLighting, blank: newProjectLighting }),
    keepSection({ key: 'lighting-playback', empty: emptyLightingPlayback, blank: newProjectPlayback }),
  ),
};
