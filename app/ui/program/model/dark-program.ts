import type { Trouble } from '../../shell/model/trouble.ts';
import type { State } from '../../state.ts';

const faded: readonly Trouble[] = [
  { sentence: 'Program is faded to black', tone: 'warn', place: { workspace: 'live', panel: 'live-preview' } },
];
const none: readonly Trouble[] = [];

/** Meant or forgotten: the audience sees nothing. */
export const darkProgram = ({ program }: State): readonly Trouble[] => (program.blackout ? faded : none);
