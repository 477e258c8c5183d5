import { refuseUnless } from '../../../../shared/refusal.ts';
import { type CompanionPairing, parseCompanionPairing } from '../../model/pairing.ts';

async function pairingAt(address: string, request: typeof fetch): Promise<CompanionPairing> {
  const response = await request(`${address}/discovery`, {
    headers: { 'X-Corvellan-Discovery': '1' },
    credentials: 'omit',
    redirect: 'error',
    cache: 'no-store',
    signal: AbortSignal.timeout(1600),
  });
  refuseUnless(response.ok, 'Companion request failed');
  const pairing = parseCompanionPairing(await response.text());
  refuseUnless(pairing.url === address, 'Companion discovery address mismatch');
  return pairing;
}

/**
 * Asks for a token only at this copy's own `address`: the port of a saved pairing may be another copy's by now. The
 * saved pairing is the last resort, since its token opens no companion but the one that gave it.
 */
export async function discoverCompanion(
  saved: CompanionPairing | undefined,
  address: string | undefined,
  request: typeof fetch = fetch,
): Promise<CompanionPairing> {
  const pairing = address === undefined ? saved : await pairingAt(address, request).catch(() => saved);
  refuseUnless(
    pairing !== undefined,
    "No lighting companion found. Open the installed Lighting companion on this computer. Older versions need the updated lighting download under Advanced recovery. If prompted, allow this site's local-network access.",
  );
  return pairing;
}

const wordings = [
  [
    /Another lighting console owns/i,
    'Another open console tab owns this companion. Disconnect that tab or close it, then click Reconnect companion. No connection was taken over.',
  ],
  [
    /Pairing required|401/,
    'The installed companion needs an update for automatic connection. Use Advanced recovery to download the current Lighting companion, then reopen it and choose Find interfaces.',
  ],
  [
    /fetch|network|timeout|timed out|abort/i,
    'The lighting companion is not responding. Start the installed companion on this computer, then click Reconnect companion.',
  ],
] as const;

export function describeCompanionError(failure: unknown): string {
  const message = failure instanceof Error ? failure.message : String(failure);
  return wordings.find(([sign]) => sign.test(message))?.[1] ?? message;
}
