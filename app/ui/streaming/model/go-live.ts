/*
 * Judges from the streaming state whether a broadcast can start. `goLiveRefusal` gives the first
 * reason against it, `preflight` a list of separate checks, and `isReadyToSend` a plain yes or no.
 * They differ in strictness: the first wants every enabled destination to be sound, the last is
 * content with one and a ready encoder.
 */
import { isDestinationReady, streamDestinationProblem } from './destination.ts';
import { hasKey } from './stream-keys.ts';
import type { StreamingState } from './streaming-state.ts';

/** Why Go Live would send nothing. Empty when it can start. */
export function goLiveRefusal({ destinations, settings }: StreamingState): string {
  const enabled = destinations.filter((destination) => destination.enabled);
  // Must come first: for an empty list the next check would also refuse, but with no problem to
  // name.
  if (enabled.length === 0) return 'Add at least one enabled destination with RTMP URL and stream key';
  if (!enabled.some(isDestinationReady)) {
    const problems = enabled.map((destination) => `${destination.name}: ${streamDestinationProblem(destination)}`);
    return `Check destination settings: ${problems.join('; ')}`;
  }
  // Reached only when at least one destination is ready, so a single faulty one still holds back
  // the rest.
  if (!enabled.every(isDestinationReady)) {
    return 'Some enabled destinations have invalid or missing keys/URLs. Fix them or uncheck them before going live.';
  }
  return settings.encoder === 'corvellan'
    ? ''
    : 'External encoder selected. Start your external encoder there, or select Corvellan Encoder for one-click streaming.';
}

/** What should hold before a service, and whether it does. */
export function preflight({ destinations, settings }: StreamingState): Readonly<Record<string, boolean>> {
  // The keys are readable labels. The bitrates pass from 2500 and 128 upwards, while the keyframe
  // interval must be exactly 2.
  return {
    'Destination enabled': destinations.some(({ enabled }) => enabled),
    'Stream key entered': destinations.some((destination) => destination.enabled && hasKey(destination)),
    'Platform ready': destinations.some(isDestinationReady),
    'Video bitrate set': settings.videoBitrate >= 2500,
    'Audio bitrate set': settings.audioBitrate >= 128,
    'Reconnect protection': settings.reconnect,
    'Corvellan encoder selected': settings.encoder === 'corvellan',
    'Platform keyframes': settings.keyframeInterval === 2,
  };
}

/** A press on Go Live would find both a destination and the encoder. */
export const isReadyToSend = ({ encoderReady, destinations }: StreamingState): boolean =>
  encoderReady && destinations.some(isDestinationReady);
