import { Refusal } from '../../../shared/refusal.ts';
import type { NativeInputFeed } from './mixer-input.ts';

/** Opens an input of the desktop's own capture. `onFailure` hears why it has ended by itself. */
export type OpenNativeInput = (
  context: AudioContext,
  deviceId: string,
  onFailure: (sentence: string) => void,
) => Promise<NativeInputFeed>;

/** No capture program is installed, so the desktop lists no such input. */
export const openWindowsInput: OpenNativeInput = () =>
  Promise.reject(new Refusal('Selected Windows input unavailable; Detect Inputs again'));
