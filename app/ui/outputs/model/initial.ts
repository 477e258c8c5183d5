import { fixedOutputChannels } from './channels.ts';
import { defaultMainDisplay } from './displays.ts';
import type { OutputState } from './output-channel.ts';

/** `newId` gives random UUIDs: they also draw the six digits. */
export function initialOutputs(newId: () => string): OutputState {
  const drawn = Number.parseInt(newId().slice(0, 8), 16);
  return {
    channels: fixedOutputChannels,
    displays: [defaultMainDisplay],
    programDisplayId: 'display-2',
    relayCode: String(100_000 + (drawn % 900_000)),
    relayId: `network-relay-${newId()}`,
    status: 'Ready to connect output devices',
    pairedDevices: [],
  };
}
