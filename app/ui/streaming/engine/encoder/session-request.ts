import type { EncoderOutput } from '../../../../shared/encoder-api.ts';
import type { Deliveries, EncoderDestinationDiagnostics, EncoderSendState } from '../../model/delivery.ts';
import type { StreamingSettings } from '../../model/streaming-settings.ts';
import { asJson } from './transport.ts';

/** How often the helper is asked how its outputs fare. */
export const WATCH_MS = 2000;
/** For each break, and breaks in the whole broadcast: a line that keeps breaking needs a person. */
export const MOST_RETRIES = 3;

/** What to do, since the operator is mostly in another workspace. */
export const TOO_SLOW = 'too slow. Lower the resolution.';

export type SessionRequest = {
  readonly programStream: MediaStream;
  readonly settings: StreamingSettings;
  readonly outputs: readonly EncoderOutput[];
  /** `news`: in few words, for the activity line, where the end of the message would be cut off. */
  onStatus(message: string, state: EncoderSendState, news?: string): void;
  /** Only from a helper that runs each destination apart. */
  onDeliveries(deliveries: Deliveries): void;
  /** The session has given up, and ended. */
  onError(message: string): void;
};

/** One broadcast on its way to the helper. Each fails with a sentence. */
export interface EncoderSession {
  /** Done when media flows. */
  start(): Promise<void>;
  stop(): Promise<void>;
  diagnostics(): readonly EncoderDestinationDiagnostics[];
  updateOutputs(outputs: readonly EncoderOutput[]): Promise<void>;
}

export function startBody({ settings, programStream, outputs }: SessionRequest, mimeType: string) {
  // A camera's table is megabytes that the helper has no use for.
  const { cameraLut, ...told } = settings;
  const inputFormat = mimeType.startsWith('video/mp4') ? 'mp4' : 'webm';
  return asJson({ ...told, inputFormat, hasAudio: programStream.getAudioTracks().length > 0, outputs });
}
