/*
 * Turns a bridge request into a call on the backgrounds, chosen by its `op`. A download also needs
 * a text `packId`; a request that fits no case is refused.
 */
import type { Handler } from '../bridge/bridge-server.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import type { BackgroundPacks } from './background-packs.ts';

export function backgroundRequests(backgrounds: BackgroundPacks): Handler {
  return (request) => {
    const { op, packId } = asRecord(request);
    if (op === 'status') return backgrounds.status();
    if (op === 'check') return backgrounds.check();
    if (op === 'download' && typeof packId === 'string') return backgrounds.download(packId);
    throw new Refusal('Invalid background action');
  };
}
