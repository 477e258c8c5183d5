import type { Operation } from '../../shell/operation.ts';
import { parseGuestDeviceId } from '../../streaming/model/guests.ts';
import { backgroundTitle, programBackgroundLayer } from '../model/program-background.ts';

/** The background that Program shows, once the guests' room has ended. */
const settleProgram: Operation = (state) => {
  const { mode, deviceLabel, presetId, params } = state.program.liveBackgroundSelection;
  if (mode !== 'guest') return {};
  const liveBackgroundSelection = { mode: 'procedural', presetId, params } as const;
  return {
    state: { ...state, program: { ...state.program, liveBackgroundSelection } },
    say: `${deviceLabel || 'The guest'} has left. ${backgroundTitle(liveBackgroundSelection)} is the Program background`,
  };
};

/**
 * Lets no output wait for a guest whose room has ended. Until then, who drops out keeps their place: they find it when
 * they come back, and no other takes it, though they have the same name.
 */
export const settleGuestBackgrounds: Operation = (before, moment) => {
  if (before.streaming.guestRoomOpen) return {};
  const { state = before, say } = settleProgram(before, moment);
  const channels = state.outputs.channels.map((channel) => {
    const { content } = channel;
    if (!content || !parseGuestDeviceId(content.programBackground?.deviceId)) return channel;
    return { ...channel, content: { ...content, programBackground: programBackgroundLayer(state.program) } };
  });
  return { state: { ...state, outputs: { ...state.outputs, channels } }, say, lasting: true };
};
