import { togglePlayback } from '../../compositor/operations/playhead.ts';
import { toggleBlackout, toggleGraphicsCleared, toggleStreamClean } from '../../program/operations/overrides.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { pageLyrics } from '../../queue/operations/lyrics.ts';
import { stepCue } from '../../queue/operations/select-cue.ts';
import type { Operation } from '../../shell/operation.ts';
import type { ServiceCommandId } from '../model/commands.ts';

export type Command = {
  readonly operation: Operation;
  /** A key that is held down goes on stepping. It must never flash the audience's picture. */
  readonly repeats?: boolean;
};

const cueStep = (direction: 1 | -1): Command => ({
  operation: (state, moment) => stepCue(state, moment, direction),
  repeats: true,
});

/** The words on Program; while no song is there, those in Preview. */
const pageStep = (direction: 1 | -1): Command => ({
  operation: (state, moment) =>
    pageLyrics(state, moment, direction, state.program.liveCue.type === 'song' ? 'live' : 'selected'),
  repeats: true,
});

/** What each command does: the operation of its button, so that a key and a click do and report the same. */
export const serviceCommands: Readonly<Record<ServiceCommandId, Command>> = {
  'take-live': { operation: takeSelected },
  'next-cue': cueStep(1),
  'previous-cue': cueStep(-1),
  blackout: { operation: toggleBlackout },
  'clear-graphics': { operation: toggleGraphicsCleared },
  'stream-clean': { operation: toggleStreamClean },
  'next-lines': pageStep(1),
  'previous-lines': pageStep(-1),
  'composition-play': { operation: togglePlayback },
};

const byId = new Map(Object.entries(serviceCommands));

/** For an id from a stored binding, which may name anything. */
export const commandById = (id: string): Command | undefined => byId.get(id);
