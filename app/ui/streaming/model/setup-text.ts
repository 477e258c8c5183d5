import { isDestinationReady, type StreamDestination } from './destination.ts';
import { encoderLaunchLines } from './encoder.ts';
import { hasKey } from './stream-keys.ts';
import type { StreamingState } from './streaming-state.ts';

function platformLine(destination: StreamDestination): string {
  const { name, visibility, scheduleMode, scheduledAt, audience, broadcastTitle } = destination;
  return [
    `${name}: ${visibility}`,
    scheduleMode === 'scheduled' && scheduledAt ? `scheduled ${scheduledAt}` : 'go live now',
    audience,
    isDestinationReady(destination) ? 'ready to go live' : 'needs setup',
    `title "${broadcastTitle || 'Untitled broadcast'}"`,
  ].join(' / ');
}

/** It holds the keys: it is meant to be pasted into another encoder. */
export function encoderSetupText(streaming: StreamingState, sourceLabel: string): string {
  const { settings } = streaming;
  const enabled = streaming.destinations.filter((destination) => destination.enabled);
  return [
    'Corvellan Halvane streaming setup',
    `Source: ${sourceLabel}`,
    `Encoder: ${settings.encoder}`,
    `Video: ${settings.videoBitrate} kbps / ${settings.fps} fps`,
    `Audio: ${settings.audioBitrate} kbps`,
    `Recording: ${settings.recordingMode} / ${settings.recordingQuality}`,
    'Platform setup:',
    ...enabled.map(platformLine),
    'Launch commands:',
    ...encoderLaunchLines(streaming, enabled).map((line, at) => `${at + 1}. ${line}`),
    ...enabled.map((one) => `${one.name}: ${one.ingestUrl} / ${hasKey(one) ? 'stream key set' : 'stream key missing'}`),
  ].join('\n');
}
