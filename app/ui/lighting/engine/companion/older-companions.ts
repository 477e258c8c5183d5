import { seekTimelinePlayback } from '../../../../shared/lighting/cue-timeline.ts';
import { nextCue } from '../../../../shared/lighting/places.ts';
import type {
  LightingEngineCommand,
  LightingEngineSnapshot,
  LightingPlaybackState,
} from '../../../../shared/lighting/protocol.ts';
import { fittedPlayback } from '../../../../shared/lighting/snapshot.ts';
import type { DeskState } from '../../model/desk-state.ts';

/** Its lists have a place only while they play. */
export const fromOlderCompanion = (report: LightingEngineSnapshot): LightingEngineSnapshot => {
  const { listId, cueIndex } = report.playback;
  return { ...report, playback: { ...report.playback, sceneId: '', places: listId ? [[listId, cueIndex]] : [] } };
};

const emptyHanded = (
  command: LightingEngineCommand & { readonly takesHeld?: true },
): readonly LightingEngineCommand[] => (command.takesHeld ? [{ type: 'programmer', look: {} }, command] : [command]);

/**
 * The same for a companion that can't change a show in place. It is handed the edited one with what it last told of,
 * which may be half a second old.
 */
export function forOlderCompanion(
  command: LightingEngineCommand,
  { show, workspace }: Pick<DeskState, 'show' | 'workspace'>,
  playback: LightingPlaybackState | undefined,
): readonly LightingEngineCommand[] {
  switch (command.type) {
    case 'edit': {
      const data = { show: command.show, workspace, playback: playback && fittedPlayback(command.show, playback) };
      return [{ type: 'global-snapshot', data }];
    }
    case 'seek': {
      const sought = seekTimelinePlayback(show, command.listId, command.positionMs, command.paused);
      return [{ type: 'global-snapshot', data: { ...sought, workspace: { ...workspace, programmer: {} } } }];
    }
    case 'cue': {
      const next = command.goesOn && nextCue(show, playback, command.listId);
      return emptyHanded(next ? { ...command, listId: next.list.id } : command);
    }
    case 'scene':
    case 'release':
      return emptyHanded(command);
    default:
      return [command];
  }
}
