import type { Area } from '../shell/area.ts';
import { snapshotRegistry } from '../shell/engine/snapshot-registry.ts';
import { screensDesk } from './engine/screens-desk.ts';
import { screensSection } from './engine/screens-section.ts';

/** The rooms in which the screens hang: planned, rehearsed, and put on their displays. */
export const screens: Area = {
  name: 'screens',
  workspace: { id: 'screens', tab: 'Screens', load: () => import('./views/screens-workspace.tsx') },
  start: (shell, _, engines) =>
    engines.get(snapshotRegistry).register('screens', screensSection(engines.get(screensDesk), shell)),
};
