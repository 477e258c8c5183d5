import { isTabShown } from '../../shell/model/tabs.ts';
import type { State } from '../../state.ts';
import { isOnAir } from '../model/streaming-state.ts';

/** Hiding the tab rests the stream's work, unless somebody depends on it. */
export const streamPipelineInUse = ({ workspace, streaming }: State): boolean =>
  isTabShown(workspace, 'streaming') || isOnAir(streaming) || streaming.guests.length > 0 || streaming.guestRoomOpen;
