import type { Operation } from '../../shell/operation.ts';
import { normalizeStreamDestination } from '../model/default-destinations.ts';
import { type StreamDestination, type StreamPlatform, streamDestinationProblem } from '../model/destination.ts';
import { streamPlatform } from '../model/platforms.ts';
import { rememberKeys, withKeys } from '../model/stream-keys.ts';
import { isFolded, type StreamingState } from '../model/streaming-state.ts';
import { changeStreaming } from './change-streaming.ts';

export const addStreamDestination: Operation<[platform: StreamPlatform]> = (state, moment, platform) => {
  const { destinations, settings, configuringDestinationIds } = state.streaming;
  const template = normalizeStreamDestination({ platform, id: moment.newId('stream-destination') }, 0);
  const others = destinations.filter((destination) => destination.platform === platform).length;
  const name = others > 0 ? `${template.name} ${others + 1}` : template.name;
  const added: StreamDestination = {
    ...template,
    name,
    enabled: true,
    bitrate: settings.videoBitrate,
    latency: 'normal',
    resolution: settings.encoderPreset === 'low-internet' ? '720p' : '1080p',
  };
  return {
    ...changeStreaming(state, moment, {
      destinations: [added, ...destinations],
      configuringDestinationIds: [...configuringDestinationIds, added.id],
      status: `${name} added. Add as many destinations as your encoder and network can support.`,
    }),
    say: `${name} destination added`,
  };
};

/** Its card stays, and stays open. */
const configure = (streaming: StreamingState, id: string): StreamingState => ({
  ...streaming,
  configuringDestinationIds: [...new Set([...streaming.configuringDestinationIds, id])],
});

/** A new key or server counts as confirmed exactly when it could be published to. */
export const updateDestination: Operation<[id: string, fields: Partial<Omit<StreamDestination, 'id'>>]> = (
  state,
  moment,
  id,
  fields,
) => {
  const { streaming } = state;
  const destination = streaming.destinations.find((one) => one.id === id);
  if (!destination) return {};
  const movesIt = 'streamKey' in fields || 'ingestUrl' in fields;
  const edited = { ...destination, ...fields };
  const changed = movesIt ? { ...edited, connected: streamDestinationProblem(edited) === '' } : edited;
  // It would fold under the hand that types its key.
  const folds = isFolded(streaming, changed) && !isFolded(streaming, destination);
  const destinations = streaming.destinations.map((one) => (one === destination ? changed : one));
  return changeStreaming({ ...state, streaming: folds ? configure(streaming, id) : streaming }, moment, {
    destinations,
  });
};

/** The key stays behind: it would be sent to another's server. */
export const changeDestinationPlatform: Operation<[id: string, platform: StreamPlatform]> = (
  state,
  moment,
  id,
  platform,
) => {
  const { defaultBitrate, defaultLatency: _, backupUrl = '', ...template } = streamPlatform(platform);
  const fields = { ...template, backupUrl, bitrate: defaultBitrate, streamKey: '' };
  // Without a key it might lose its card under the operator's hand.
  return updateDestination({ ...state, streaming: configure(state.streaming, id) }, moment, id, fields);
};

export const toggleDestinationCollapsed: Operation<[id: string]> = (state, moment, id) => {
  const { streaming } = state;
  const destination = streaming.destinations.find((one) => one.id === id);
  if (!destination) return {};
  const others = streaming.collapsedDestinationIds.filter((other) => other !== id);
  return isFolded(streaming, destination)
    ? changeStreaming({ ...state, streaming: configure(streaming, id) }, moment, { collapsedDestinationIds: others })
    : changeStreaming(state, moment, { collapsedDestinationIds: [...others, id] });
};

const ENCODER_OFFLINE =
  'The local encoder service is offline or blocked by local-network permissions. Use Update Corvellan Desktop below, or open the installed Corvellan shortcut, then Check Settings again. Nothing has been sent to the destination.';

/** Its settings are sound, and the encoder has answered or not. */
export const markChecked: Operation<[destination: StreamDestination, encoderReady: boolean]> = (
  before,
  moment,
  { id, name },
  encoderReady,
) => {
  const { state = before } = updateDestination(before, moment, id, { connected: encoderReady });
  const status = `${name}: settings saved and encoder available. Go Live sends the feed; confirm reception at the platform.`;
  const told = encoderReady
    ? { status, lastError: '' }
    : { status: ENCODER_OFFLINE, encoderStatus: ENCODER_OFFLINE, lastError: ENCODER_OFFLINE };
  return changeStreaming(state, moment, { encoderReady, ...told });
};

/** Its key is forgotten with it: whoever takes a destination away by hand wants it gone. */
export const removeDestination: Operation<[id: string]> = (state, _, id) => {
  const { destinations, keptKeys, configuringDestinationIds } = state.streaming;
  const name = destinations.find((destination) => destination.id === id)?.name || 'Destination';
  return {
    state: {
      ...state,
      streaming: {
        ...state.streaming,
        destinations: destinations.filter((destination) => destination.id !== id),
        keptKeys: keptKeys.filter(({ destinationId }) => destinationId !== id),
        configuringDestinationIds: configuringDestinationIds.filter((configuring) => configuring !== id),
        status: `${name} removed`,
      },
    },
  };
};

/** Gives the destinations back the keys that they had in an earlier list. */
export const takeKeysFrom: Operation<[earlier: readonly StreamDestination[]]> = (state, _, earlier) => {
  const { streaming } = state;
  const keptKeys = rememberKeys(rememberKeys(streaming.keptKeys, streaming.destinations), earlier);
  const destinations = withKeys(streaming.destinations, keptKeys);
  return { state: { ...state, streaming: { ...streaming, keptKeys, destinations } } };
};
