import { isNumber, isRecordOf, isText } from '../../../shared/check.ts';
import type { AudioChannel } from './channel.ts';

/** One audio input: the browser's, or one of the desktop's own capture. */
export type AudioInputDevice = { readonly deviceId: string; readonly label: string; readonly inputChannels: number };

export type AudioOutputDevice = { readonly deviceId: string; readonly label: string };

export const isAudioInputDevice = isRecordOf<AudioInputDevice>({
  deviceId: isText,
  label: isText,
  inputChannels: isNumber,
});

export const isAsio = (deviceId: string): boolean => deviceId.startsWith('asio:');
export const isNativeInput = (deviceId: string): boolean => isAsio(deviceId) || deviceId.startsWith('wasapi:');

export const isUsualOutput = (deviceId: string): boolean => deviceId === '' || deviceId === 'default';

/** The input for somebody who has chosen none. Never a driver that would take the interface from other programs. */
export const usualInput = (devices: readonly AudioInputDevice[]): string | undefined =>
  (devices.find(({ deviceId }) => deviceId === 'default') ?? devices.find(({ deviceId }) => !isAsio(deviceId)))
    ?.deviceId;

const after = (prefix: string, source: string) => (source.startsWith(prefix) ? source.slice(prefix.length) : undefined);

export const deviceOfSource = (inputSource: string): string | undefined => after('device:', inputSource);
export const guestOfSource = (inputSource: string): string | undefined => after('guest:', inputSource);

/** How many inputs a channel can choose from. */
export function sourceWidth(
  { inputSource }: AudioChannel,
  devices: readonly AudioInputDevice[],
  mainInputs: number,
): number {
  if (guestOfSource(inputSource) !== undefined) return 2;
  const id = deviceOfSource(inputSource);
  if (id === undefined) return Math.max(1, mainInputs);
  return devices.find(({ deviceId }) => deviceId === id)?.inputChannels || 2;
}

export const counted = (count: number, thing: string): string => `${count} ${thing}${count === 1 ? '' : 's'}`;
