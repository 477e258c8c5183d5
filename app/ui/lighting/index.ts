import type { Area } from '../shell/area.ts';
import { keepSection } from '../shell/engine/kept-section.ts';
import { startAll } from '../shell/engine/start-all.ts';
import { keepLightsGoing } from './engine/keep-lights-going.ts';
import { registerLightingSection } from './engine/lighting-section.ts';
import { lightingArea } from './engine/remote-area.ts';
import { emptyLightingPlayback, newProjectPlayback } from './model/sections.ts';
import { LightingTabNotes } from './views/tab-notes.tsx';

/** The lighting console: one show for each account, played in the companion or in a simulation. */
export const lighting: Area = {
  name: 'lighting',
  workspace: { id: 'lighting', tab: 'Lighting Control', load: () => import('./views/lighting-workspace.tsx') },
  slots: { 'tab-notes': LightingTabNotes },
  remote: { lighting: lightingArea },
  start: startAll(
    registerLightingSection,
    keepLightsGoing,
    keepSection({ key: 'lighting-playback', empty: emptyLightingPlayback, blank: newProjectPlayback }),
  ),
};
