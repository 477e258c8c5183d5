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

type Sockets = Pick<AudioChannel, 'inputIndex' | 'mode'>;

/** Of so many: a pair at the end moves down by one. */
export const firstSocket = ({ inputIndex, mode }: Sockets, count: number): number =>
  mode === 'stereo' && inputIndex === count - 1 ? Math.max(0, count - 2) : inputIndex;

/** What a channel takes of its source, as it is numbered there. */
export function socketName(sockets: Sockets, count: number): string {
  const first = firstSocket(sockets, count) + 1;
  return sockets.mode === 'stereo' && first < count ? `In ${first}-${first + 1}` : `In ${first}`;
}

export const counted = (count: number, thing: string): string => `${count} ${thing}${count === 1 ? '' : 's'}`;
