import { noConnections, type PlatformConnections } from './connections.ts';
import { defaultStreamDestinations } from './default-destinations.ts';
import type { StreamDestination } from './destination.ts';
import type { ConnectedGuest } from './guests.ts';
import { defaultStreamAudioSettings, type StreamAudioSettings } from './stream-audio.ts';
import type { KeptStreamKey } from './stream-keys.ts';
import { defaultStreamingSettings, type StreamingSettings } from './streaming-settings.ts';

export type StreamingState = {
  readonly destinations: readonly StreamDestination[];
  /** Of destinations that another setup took away. */
  readonly keptKeys: readonly KeptStreamKey[];
  readonly settings: StreamingSettings;
  readonly audio: StreamAudioSettings;
  readonly connections: PlatformConnections;
  readonly live: boolean;
  readonly starting: boolean;
  /** The local recording, not that of tracks. */
  readonly recording: boolean;
  /** What was recalled on air and waits until stream and recording have ended. */
  readonly deferred: Partial<Pick<StreamingState, 'settings' | 'destinations'>> | null;
  readonly status: string;
  readonly guestRoomOpen: boolean;
  readonly guests: readonly ConnectedGuest[];
  readonly collapsedDestinationIds: readonly string[];
  readonly configuringDestinationIds: readonly string[];
};

export const initialStreaming: StreamingState = {
  destinations: defaultStreamDestinations,
  keptKeys: [],
  settings: defaultStreamingSettings,
  audio: defaultStreamAudioSettings,
  connections: noConnections,
  live: false,
  starting: false,
  recording: false,
  deferred: null,
  status: 'Ready to configure destinations',
  guestRoomOpen: false,
  guests: [],
  collapsedDestinationIds: [],
  configuringDestinationIds: [],
};

/** Something goes out or is being written that a change of format would cut off. */
export const isOnAir = ({ live, starting, recording }: StreamingState): boolean => live || starting || recording;
