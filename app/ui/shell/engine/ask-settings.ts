import type { InterfaceSettings } from '../../../settings.ts';
import { askService } from './ask-service.ts';

/** What this installation sets. Empty while the service doesn't answer. */
export async function askSettings(fetch: typeof globalThis.fetch): Promise<Partial<InterfaceSettings>> {
  const { ok, body } = await askService(fetch, '/api/settings');
  return (ok && body) || {};
}

/** Where this copy's helper answers. Never guessed: the usual port may be that of another copy, with its stream and lights. */
export async function askHelperAddress(
  fetch: typeof globalThis.fetch,
  helper: 'encoder' | 'lighting',
): Promise<string | undefined> {
  const port = (await askSettings(fetch))[`${helper}Port`];
  return port === undefined ? undefined : `http://127.0.0.1:${port}`;
}
