import type { Area } from '../shell/area.ts';
import { startAll } from '../shell/engine/start-all.ts';
import { keepLightsGoing } from './engine/keep-lights-going.ts';
import { lightingScope } from './engine/lighting-scope.ts';
import { registerLightingSection } from './engine/lighting-section.ts';
import { keepLightingMidi } from './engine/playback/lighting-midi.ts';
import { registerPlaybackSection } from './engine/playback/playback-controls.ts';
import { playUnseen } from './engine/playback/unseen-lights.ts';
import { tellOfDamagedShow } from './engine/tell-of-damaged-show.ts';
import { tellOfDarkLights } from './engine/tell-of-dark-lights.ts';
import { RehearseButton } from './views/rehearsal/rehearse-button.tsx';
import { LightingTabNotes } from './views/tab-notes.tsx';

/** The lighting console: one show for each account, played in the companion or in a simulation. */
export const lighting: Area = {
  name: 'lighting',
  workspace: { id: 'lighting', tab: 'Lighting Control', load: () => import('./views/lighting-workspace.tsx') },
  slots: { 'tab-notes': LightingTabNotes, 'live-rehearsal': RehearseButton },
  remote: { lighting: lightingScope },
  start: startAll(
    registerLightingSection,
    keepLightsGoing,
    tellOfDamagedShow,
    tellOfDarkLights,
    registerPlaybackSection,
    keepLightingMidi,
    playUnseen,
  ),
};
