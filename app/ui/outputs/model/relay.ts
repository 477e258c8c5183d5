import { asRecord } from '../../../shared/record.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import type { ProgramState } from '../../program/model/program-state.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { parseGuestDeviceId } from '../../streaming/model/guests.ts';
import type { OutputState } from './output-channel.ts';
import type { ProgramMessage } from './program-message.ts';
import { readProgramMessage } from './read-message.ts';

/** What receivers on other computers get: Program apart, and beside it what channels need. */
type RelayState = { readonly output: ProgramState } & Pick<
  ProgramMessage,
  'outputChannels' | 'channelCues' | 'stageDisplay'
>;

export type OutputRelayMessage = { readonly code: string; readonly relayId: string; readonly state: RelayState };

/** Web pages are drawn by this computer's host, and guests are connected to it: a receiver could not show them. */
const isOnlyHere = ({ kind, deviceId }: CompositeLayer): boolean =>
  kind === 'web-link' || parseGuestDeviceId(deviceId) !== undefined;

function cueForOthers(cue: Cue): Cue {
  const { composition } = cue;
  if (!composition?.layers.some(isOnlyHere)) return cue;
  return { ...cue, composition: { ...composition, layers: composition.layers.filter((layer) => !isOnlyHere(layer)) } };
}

function forOthers(state: ProgramState): ProgramState {
  const { cue, programBackground } = state;
  return {
    ...state,
    cue: cueForOthers(cue),
    programBackground: programBackground && isOnlyHere(programBackground) ? null : programBackground,
  };
}

export function outputRelayMessage(
  { relayCode, relayId }: OutputState,
  { outputChannels, channelCues, stageDisplay, ...program }: ProgramMessage,
): OutputRelayMessage {
  return {
    code: relayCode,
    relayId,
    state: {
      output: forOthers(program),
      stageDisplay,
      outputChannels: outputChannels.map((channel) =>
        channel.content ? { ...channel, content: forOthers(channel.content) } : channel,
      ),
      channelCues: Object.fromEntries(Object.entries(channelCues).map(([id, cue]) => [id, cueForOthers(cue)] as const)),
    },
  };
}

/** The relay's answer as the message that it was made of. Nothing when it holds no Program. */
export function readRelayReply(reply: unknown): ProgramMessage | undefined {
  const { output, ...others } = asRecord(asRecord(reply).state);
  return readProgramMessage({ ...asRecord(output), ...others });
}

/**
 * The relay ids that consoles of this computer drew. An output that finds its own among them hears Program directly:
 * the relay's copy is older, and has no web pages.
 */
export const RELAY_IDS_KEY = 'corvellan-relay-ids-v1';

const KEPT_RELAY_IDS = 20;

const readRelayIds = (stored: unknown): readonly unknown[] => (Array.isArray(stored) ? stored : []);

export function withRelayId(stored: unknown, relayId: string): readonly unknown[] {
  return [relayId, ...readRelayIds(stored)].slice(0, KEPT_RELAY_IDS);
}

export function isOwnRelay(stored: unknown, relayId: string): boolean {
  return readRelayIds(stored).includes(relayId);
}
