import { isAnything, isFlag, isOneOf, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { type AudioOutputDevice, isUsualOutput } from './devices.ts';

/** `channels`: those on MON. `dry`: the same from before their effects, which only the direct path can play. */
export type MonitorFeedName = 'master' | 'program' | 'channels' | 'dry';

/** `direct` plays from the mixer's own context, without the buffer of an audio element. */
export type MonitorPath = 'compatibility' | 'direct';

/** What an account listens to on this computer. */
export type AudioOutputSettings = {
  /** Empty for the system's usual output. */
  readonly deviceId: string;
  readonly feed: MonitorFeedName;
  readonly mode: MonitorPath;
  /** Wanted: it comes back by itself. */
  readonly enabled: boolean;
};

/** It is wanted, and the computer lacks it. Without any output, the browser has not named them yet. */
export const isOutputLost = (
  { enabled, deviceId }: Pick<AudioOutputSettings, 'enabled' | 'deviceId'>,
  present: readonly AudioOutputDevice[],
): boolean =>
  enabled && !isUsualOutput(deviceId) && present.length > 0 && !present.some((one) => one.deviceId === deviceId);

/** The same in a snapshot. */
export type AudioOutputSection = Pick<AudioOutputSettings, 'feed' | 'enabled'> & {
  readonly selected: string;
  readonly mode?: MonitorPath;
};

export const isMonitorFeed = isOneOf<MonitorFeedName>(['master', 'program', 'channels', 'dry']);
export const isMonitorPath = isOneOf<MonitorPath>(['compatibility', 'direct']);

export function readAudioOutputSettings(stored: unknown): AudioOutputSettings {
  const { deviceId, feed, mode, enabled } = asRecord(stored);
  return {
    deviceId: isText(deviceId) ? deviceId : '',
    feed: isMonitorFeed(feed) && (feed !== 'dry' || mode === 'direct') ? feed : 'master',
    mode: mode === 'direct' ? mode : 'compatibility',
    enabled: enabled === true,
  };
}

/** Its mode has a sentence of its own. */
export const isAudioOutputFrame = isRecordOf<AudioOutputSection>({
  selected: isText,
  feed: isMonitorFeed,
  enabled: isFlag,
  mode: isAnything,
});

export function validateAudioOutputSection(section: unknown): asserts section is AudioOutputSection {
  refuseUnless(isAudioOutputFrame(section), 'Invalid monitor output snapshot');
  const { feed, mode } = section;
  refuseUnless(isOptional(isMonitorPath)(mode) && (feed !== 'dry' || mode === 'direct'), 'Invalid monitor mode');
}
