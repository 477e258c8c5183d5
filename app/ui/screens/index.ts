import type { Area } from '../shell/area.ts';
import { keepSection } from '../shell/kept-section.ts';
import { firstScreens, newProjectScreens } from './model/screens-section.ts';

/** The rooms in which the screens hang. Their plans travel with projects. */
export const screens: Area = {
  name: 'screens',
  undo: { workspace: 'screens', fields: { outputs: ['channels', 'programDisplayId'] } },
  start: keepSection({ key: 'screens', empty: firstScreens, blank: newProjectScreens }),
};
