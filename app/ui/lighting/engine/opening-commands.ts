import type { LightingEngineCommand, LightingPlaybackState } from '../../../shared/lighting/protocol.ts';
import { fittedPlayback } from '../../../shared/lighting/snapshot.ts';
import type { DeskState } from '../model/desk-state.ts';

/** What an engine is to play when it starts. */
export type LastPlayed = {
  readonly playback: LightingPlaybackState;
  /** When it was heard, by the wall clock. What a snapshot wishes for has no time: it begins where it was taken. */
  readonly heard?: { readonly at: number; readonly from: 'simulation' | 'companion' };
};

/** How long it has played on since. */
export const agoMsOf = (last: LastPlayed | undefined): number =>
  last?.heard ? Math.max(0, Date.now() - last.heard.at) : 0;

/** Sent one by one, more would overflow the companion's queue. */
const MOST_SINGLE_GROUPS = 32;

/** The show as the console has it, playing what played last. */
export function openingCommands(
  { show, workspace }: DeskState,
  last: LastPlayed | undefined,
): readonly LightingEngineCommand[] {
  if (last) {
    const data = { show, workspace, playback: fittedPlayback(show, last.playback) };
    const agoMs = agoMsOf(last);
    return [{ type: 'global-snapshot', data, agoMs, ...(last.heard?.from === 'companion' && { wasHeard: true }) }];
  }
  const groups = Object.entries(workspace.groupLevels);
  if (groups.length > MOST_SINGLE_GROUPS) return [{ type: 'global-snapshot', data: { show, workspace } }];
  return [
    { type: 'show', show },
    { type: 'master', value: workspace.master },
    { type: 'blackout', value: workspace.blackout },
    { type: 'programmer', look: workspace.programmer },
    ...groups.map(([group, value]) => ({ type: 'group-master', group, value }) as const),
  ];
}
