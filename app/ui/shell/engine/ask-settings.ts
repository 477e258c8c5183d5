import type { InterfaceSettings } from '../../../settings.ts';
import { askService } from './ask-service.ts';

/** What this installation sets. Empty while the service doesn't answer. */
export async function askSettings(fetch: typeof globalThis.fetch): Promise<Partial<InterfaceSettings>> {
  const { ok, body } = await askService(fetch, '/api/settings');
  return (ok && body) || {};
}
