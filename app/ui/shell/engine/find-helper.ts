import { isText } from '../../../shared/check.ts';
import { HELPERS_PATH, type HelperDoor, type PageHelper } from '../../../shared/helper-door.ts';
import { asRecord } from '../../../shared/record.ts';
import { askService } from './ask-service.ts';

/**
 * Where this copy's helper answers, and what opens it; nothing while it doesn't. Never guessed: at the usual port may be
 * another copy, with its stream and lights, or a stranger.
 */
export async function findHelper(fetch: typeof globalThis.fetch, name: PageHelper): Promise<HelperDoor | undefined> {
  const { body } = await askService(fetch, HELPERS_PATH + name);
  const { address, key, seal } = asRecord(body?.door);
  return isText(address) && isText(key) && isText(seal) ? { address, key, seal } : undefined;
}
