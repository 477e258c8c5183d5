import type { Area } from '../shell/area.ts';
import { keepSections } from '../shell/kept-section.ts';
import { emptyAudioOutput, emptyInsertsRouting } from './model/sections.ts';

/** The sound of the room and of the stream. Its channels and what is plugged into them travel with projects. */
export const mixer: Area = {
  name: 'mixer',
  start: keepSections([
    { key: 'audio-output', phase: 1, empty: emptyAudioOutput },
    { key: 'audio-builtin-inserts', phase: 1, optional: true, empty: () => ({ chains: {}, eqBypass: {} }) },
    { key: 'audio-inserts-routing', phase: 1, optional: true, empty: emptyInsertsRouting },
  ]),
};
