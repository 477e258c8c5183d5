import { isOneOf, isRecordOf, readAs } from '../../../shared/check.ts';
import { type AudioRouting, isRouting } from './routing.ts';

export const ROUTING_KEY = 'corvellan-audio-routing-v1';

export type StoredRouting = { readonly version: 1; readonly routing: AudioRouting };

const isStoredRouting = isRecordOf<StoredRouting>({ version: isOneOf([1]), routing: isRouting });

export const readStoredRouting = (stored: unknown): AudioRouting | undefined =>
  readAs(isStoredRouting, stored)?.routing;
