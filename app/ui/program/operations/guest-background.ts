import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { guestDeviceId, parseGuestDeviceId } from '../../streaming/model/guests.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { backgroundTitle, programBackgroundLayer } from '../model/program-background.ts';

/**
 * The device of a guest who is shown as a background. Who has loaded their page anew comes as somebody else, and gets
 * the place back by the name, as in the mixer. Nothing when the room has ended, and all its guests with it.
 */
function settledDevice({ streaming }: State, deviceId: string, name: string | undefined): string | undefined {
  const { guestRoomOpen, guests } = streaming;
  if (!guestRoomOpen) return undefined;
  const isPresent = guests.some(({ id }) => id === parseGuestDeviceId(deviceId));
  const returned = isPresent ? undefined : guests.find((guest) => guest.name === name);
  return returned ? guestDeviceId(returned.id) : deviceId;
}

/** The background that Program shows, after a change to the guests. */
const settleProgram: Operation = (state) => {
  const { mode, deviceId = '', ...selection } = state.program.liveBackgroundSelection;
  if (mode !== 'guest') return {};
  const device = settledDevice(state, deviceId, selection.deviceLabel);
  const { presetId, params } = selection;
  const liveBackgroundSelection = device
    ? ({ ...selection, mode, deviceId: device } as const)
    : ({ mode: 'procedural', presetId, params } as const);
  return {
    state: { ...state, program: { ...state.program, liveBackgroundSelection } },
    say: device
      ? undefined
      : `${selection.deviceLabel || 'The guest'} has left. ${backgroundTitle(liveBackgroundSelection)} is the Program background`,
  };
};

/** Lets no output wait for a guest who can't come back, and finds those who did. */
export const settleGuestBackgrounds: Operation = (before, moment) => {
  const { state = before, say } = settleProgram(before, moment);
  const settled = (background: CompositeLayer): CompositeLayer => {
    if (!background.deviceId || !parseGuestDeviceId(background.deviceId)) return background;
    const deviceId = settledDevice(state, background.deviceId, background.name);
    return deviceId ? { ...background, deviceId } : programBackgroundLayer(state.program);
  };
  const channels = state.outputs.channels.map((channel) => {
    const { content } = channel;
    if (!content?.programBackground) return channel;
    return { ...channel, content: { ...content, programBackground: settled(content.programBackground) } };
  });
  return { state: { ...state, outputs: { ...state.outputs, channels } }, say, lasting: true };
};
