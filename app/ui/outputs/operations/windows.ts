import type { Operation } from '../../shell/operation.ts';
import { defaultMainDisplay, displayIdFor, displayLabel, newIdsOf } from '../model/displays.ts';
import type { DetectedDisplay } from '../model/output-channel.ts';
import { programDisplay } from '../model/program-display.ts';

/** The screens as they are now; Program and the outputs stay assigned to those that the operator chose. */
export const refreshDisplays: Operation<[detected: readonly DetectedDisplay[]]> = (state, _, displays) => {
  if (displays.length === 0) return {};
  const { channels, programDisplayId, displays: before } = state.outputs;
  const chosen = [programDisplayId, ...channels.flatMap(({ displayId }) => displayId || [])];
  // The assumed one has no name, and would pass for any display that was chosen at its place.
  const newIds = newIdsOf(chosen, before.includes(defaultMainDisplay) ? [] : before, displays);
  const outputs = {
    ...state.outputs,
    displays,
    programDisplayId: newIds.get(programDisplayId) ?? programDisplayId,
    channels: channels.map((channel) => {
      const displayId = newIds.get(channel.displayId ?? '');
      return displayId ? { ...channel, displayId } : channel;
    }),
  };
  return { state: { ...state, outputs } };
};

/** The same at the operator's request, with an answer. */
export const detectDisplays: Operation<[detected: readonly DetectedDisplay[]]> = (state, moment, detected) => {
  const { state: looked = state } = refreshDisplays(state, moment, detected);
  const display = programDisplay(looked.outputs);
  return {
    state: looked,
    say: display
      ? `Program output assigned to ${display.label}`
      : 'One display detected; plug in another monitor and detect again',
  };
};

export const assignProgramDisplay: Operation<[index: number]> = (state, _, index) => {
  const display = state.outputs.displays[index];
  if (!display) return {};
  return {
    state: { ...state, outputs: { ...state.outputs, programDisplayId: displayIdFor(display, index) } },
    say: `Program output assigned to ${displayLabel(display, index)}`,
  };
};

/** What the outputs' own line says, and the activity line where it has something of its own to say. */
export const reportOutput: Operation<[status: string, sentence?: string]> = (state, _, status, sentence) => ({
  state: { ...state, outputs: { ...state.outputs, status } },
  say: sentence,
});

export const notePairedDevice: Operation<[name: string | undefined]> = (state, _, given) => {
  const { outputs } = state;
  const name = given || `Bluetooth device ${outputs.pairedDevices.length + 1}`;
  const pairedDevices = [...new Set([...outputs.pairedDevices, name])];
  return {
    state: { ...state, outputs: { ...outputs, pairedDevices, status: `${name} paired` } },
    say: `${name} paired over Bluetooth`,
  };
};
