import type { Area } from '../shell/area.ts';
import { keepSections } from '../shell/kept-section.ts';
import { firstScreens } from './model/screens-section.ts';

/** The rooms in which the screens hang. Their plans travel with projects. */
export const screens: Area = {
  name: 'screens',
  start: keepSections([{ key: 'screens', empty: firstScreens }]),
};
