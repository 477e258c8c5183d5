import type { Handler } from '../bridge/bridge-server.ts';
import { ORIGIN } from '../origin/asset-router.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import { parse } from '../windows/window-rules.ts';

const drafts = { email: 'mailto:?subject=Corvellan%20guest%20invitation&body=', sms: 'sms:?body=' };

const INVITATION = /^\?join=[0-9a-fA-F-]{36}\.[0-9a-fA-F]{64}$/;

/** Nothing but an invitation of our own reaches the system's programs. */
export function guestInvitationRequests(openWithSystem: (address: string) => Promise<boolean>): Handler {
  return async (request) => {
    const { kind, url } = asRecord(request);
    if (kind !== 'email' && kind !== 'sms') throw new Refusal('Unavailable');
    const address = parse(String(url));
    if (!address || !INVITATION.test(address.search) || address.href !== `${ORIGIN}/guest${address.search}`) {
      throw new Refusal('Invalid invitation');
    }
    if (!(await openWithSystem(drafts[kind] + encodeURIComponent(address.href)))) {
      throw new Refusal(`No program for ${kind === 'sms' ? 'text messages' : 'mail'} opened. Copy the link instead.`);
    }
  };
}
