import type { Area } from '../shell/area.ts';
import { keepSections } from '../shell/kept-section.ts';

/** The broadcast, and the guests in it. */
export const streaming: Area = {
  name: 'streaming',
  start: keepSections([
    { key: 'guests', empty: () => ({ layout: 'grid', guests: [] }) },
    { key: 'streaming-stereo-inserts', phase: 1, optional: true, empty: () => ({ effects: [], plugins: [] }) },
  ]),
};
