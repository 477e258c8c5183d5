import { type FacebookPages, noConnections, noFacebookPages, type PlatformConnections } from './connections.ts';
import { defaultStreamDestinations } from './default-destinations.ts';
import { type StreamDestination, streamDestinationProblem } from './destination.ts';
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
  readonly facebookPages: FacebookPages;
  readonly live: boolean;
  readonly starting: boolean;
  /** The local recording, not that of tracks. */
  readonly recording: boolean;
  /** What was recalled on air and waits until stream and recording have ended. */
  readonly deferred: Partial<Pick<StreamingState, 'settings' | 'destinations'>> | null;
  readonly health: 'off' | 'sending' | 'warning' | 'reconnecting';
  readonly encoderReady: boolean;
  readonly status: string;
  readonly encoderStatus: string;
  readonly audioStatus: string;
  readonly recordingStatus: string;
  /** Stands as an alert while it isn't empty. */
  readonly lastError: string;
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
  facebookPages: noFacebookPages,
  live: false,
  starting: false,
  recording: false,
  deferred: null,
  health: 'off',
  encoderReady: false,
  status: 'Ready to configure destinations',
  encoderStatus: 'Corvellan Encoder profile ready',
  audioStatus: 'Start the selected audio source',
  recordingStatus: 'Local recorder ready',
  lastError: '',
  guestRoomOpen: false,
  guests: [],
  collapsedDestinationIds: [],
  configuringDestinationIds: [],
};

/** Something goes out or is being written that a change of format would cut off. */
export const isOnAir = ({ live, starting, recording }: StreamingState): boolean => live || starting || recording;

/** Those that get a card. The others are templates that nobody has touched. */
export function shownDestinations(streaming: StreamingState): readonly StreamDestination[] {
  const { destinations, connections, configuringDestinationIds } = streaming;
  const platforms = Object.entries(connections).flatMap(([platform, { connected }]) => (connected ? [platform] : []));
  return destinations.filter(
    (destination) =>
      destination.connected ||
      destination.enabled ||
      streamDestinationProblem(destination) === '' ||
      platforms.includes(destination.platform) ||
      configuringDestinationIds.includes(destination.id),
  );
}
