import { isListOf, isText } from '../../shared/check.ts';
import type { Area } from '../shell/area.ts';
import { keepSection } from '../shell/engine/kept-section.ts';
import { startAll } from '../shell/engine/start-all.ts';
import { readStoredList, readStoredObject } from '../shell/model/stored-reader.ts';
import { projectValue } from '../shell/project-data.ts';
import { storedField } from '../shell/stored.ts';
import { broadcaster } from './engine/broadcaster.ts';
import { followDestinationsWhileLive, pollEncoderReadiness } from './engine/encoder-watch.ts';
import { platformAccounts } from './engine/platform-accounts.ts';
import { isPlatformConnections, noConnections } from './model/connections.ts';
import { readDestinations } from './model/default-destinations.ts';
import { validateStreamStereoInserts } from './model/stereo-inserts.ts';
import { defaultStreamAudioSettings, isStreamAudioSettings } from './model/stream-audio.ts';
import { isKeptStreamKey, withoutKeys } from './model/stream-keys.ts';
import { defaultStreamingSettings, isStreamingSettings } from './model/streaming-settings.ts';
import { isOnAir } from './model/streaming-state.ts';
import { applyDeferred } from './operations/deferred.ts';

const noGuests = () => ({ layout: 'grid', guests: [] });
const noInserts = () => ({ effects: [], plugins: [] });

/** The broadcast, and the guests in it. */
export const streaming: Area = {
  name: 'streaming',
  undo: {
    workspace: 'streaming',
    fields: { streaming: ['destinations', 'settings', 'audio'] },
    locked: (state) => isOnAir(state.streaming),
  },
  stored: [
    storedField('streaming', 'destinations', 'corvellan-halvane-streaming-destinations', 'account', readDestinations),
    storedField('streaming', 'keptKeys', 'corvellan-stream-keys-v1', 'account', readStoredList(isKeptStreamKey, [])),
    storedField(
      'streaming',
      'settings',
      'corvellan-halvane-streaming-settings',
      'computer',
      readStoredObject(isStreamingSettings, defaultStreamingSettings),
    ),
    storedField(
      'streaming',
      'connections',
      'corvellan-halvane-platform-connections',
      'account',
      readStoredObject(isPlatformConnections, noConnections),
    ),
    storedField(
      'streaming',
      'audio',
      'corvellan-stream-audio-processing',
      'account',
      readStoredObject(isStreamAudioSettings, defaultStreamAudioSettings),
    ),
  ],
  project: [
    {
      name: 'streamingDestinations',
      select: (state) => state.streaming.destinations,
      withoutSecrets: (state) => withoutKeys(state.streaming.destinations),
      apply(state, stored) {
        const destinations = readDestinations.read(stored);
        return destinations && { ...state, streaming: { ...state.streaming, destinations } };
      },
    },
    projectValue('streaming', 'settings', isStreamingSettings, 'streamingSettings'),
  ],
  settings: [
    projectValue('streaming', 'collapsedDestinationIds', isListOf(isText), 'collapsedStreamingDestinationIds'),
    projectValue('streaming', 'configuringDestinationIds', isListOf(isText), 'configuringStreamingDestinationIds'),
  ],
  start: startAll(
    keepSection({ key: 'guests', empty: noGuests, blank: noGuests }),
    keepSection({
      key: 'streaming-stereo-inserts',
      phase: 1,
      optional: true,
      empty: noInserts,
      blank: noInserts,
      validate: validateStreamStereoInserts,
    }),
    (shell, _, engines) => pollEncoderReadiness(shell, engines.get(broadcaster)),
    (shell, _, engines) => followDestinationsWhileLive(shell, engines.get(broadcaster)),
    (_shell, _services, engines) => {
      const { refreshYouTubeConnection, refreshFacebookConnection, checkTikTok } = engines.get(platformAccounts);
      for (const check of [refreshYouTubeConnection, refreshFacebookConnection, checkTikTok]) void check();
      return () => {};
    },
    (shell) =>
      shell.watch(
        (state) => isOnAir(state.streaming),
        (onAir) => void (onAir || shell.run(applyDeferred)),
      ),
  ),
};
