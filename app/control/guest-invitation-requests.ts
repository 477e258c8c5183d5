/*
 * Opens a mail or text message draft for a guest invitation that the page hands in. The address
 * must have the expected query and then equal, as a whole, one built from the origin that the
 * service reports.
 */
import type { Handler } from '../bridge/bridge-server.ts';
import { ORIGIN } from '../origin/asset-router.ts';
import type { Fetch } from '../origin/request-forwarder.ts';
import { invitationDraft } from '../shared/guest-room.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import { parse } from '../windows/window-rules.ts';

const INVITATION = /^\?join=[0-9a-fA-F-]{36}\.[0-9a-fA-F]{64}$/;

/** Where guests find this computer. The service knows; the page isn't believed. */
async function guestOrigin(service: Fetch): Promise<unknown> {
  try {
    return asRecord(await (await service(new Request(`${ORIGIN}/api/guest-origin`), new Headers())).json()).origin;
  } catch {
    // A failed call and a reply that is not JSON end in the same refusal.
    throw new Refusal('Guest room connection lost');
  }
}

/** Nothing but an invitation of our own reaches the system's programs. */
export function guestInvitationRequests(
  service: Fetch,
  openWithSystem: (address: string) => Promise<boolean>,
): Handler {
  return async (request) => {
    const { kind, url } = asRecord(request);
    if (kind !== 'email' && kind !== 'sms') throw new Refusal('Unavailable');
    const address = parse(String(url));
    // The form is tested first, so the service is asked only about a plausible address. Comparing
    // the full `href` also rules out a fragment, another port or another path.
    if (
      !address ||
      !INVITATION.test(address.search) ||
      address.href !== `${await guestOrigin(service)}/guest${address.search}`
    ) {
      throw new Refusal('Invalid invitation');
    }
    if (!(await openWithSystem(invitationDraft(kind, address.href)))) {
      throw new Refusal(`No program for ${kind === 'sms' ? 'text messages' : 'mail'} opened. Copy the link instead.`);
    }
  };
}
