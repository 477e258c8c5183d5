import { asRecord } from '../../../shared/record.ts';
import { type AudioRouting, validateRouting } from './routing.ts';

export const ROUTING_KEY = 'corvellan-audio-routing-v1';

export type StoredRouting = { readonly version: 1; readonly routing: AudioRouting };

export function readStoredRouting(stored: unknown): AudioRouting | undefined {
  const { version, routing } = asRecord(stored);
  try {
    validateRouting(routing);
    return version === 1 ? routing : undefined;
  } catch {
    return undefined;
  }
}
