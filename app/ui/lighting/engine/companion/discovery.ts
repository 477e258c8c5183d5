import { type HelperDoor, isSealed } from '../../../../shared/helper-door.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { type CompanionPairing, parseCompanionPairing } from '../../model/pairing.ts';

async function pairingAt({ address, key, seal }: HelperDoor, request: typeof fetch): Promise<CompanionPairing> {
  const response = await request(`${address}/discovery`, {
    headers: { 'X-Corvellan-Discovery': '1', Authorization: `Bearer ${key}` },
    credentials: 'omit',
    redirect: 'error',
    cache: 'no-store',
    signal: AbortSignal.timeout(1600),
  });
  refuseUnless(response.ok && isSealed(response, seal), 'Companion request failed');
  const pairing = parseCompanionPairing(await response.text());
  refuseUnless(pairing.url === address, 'Companion discovery address mismatch');
  return { ...pairing, seal };
}

/**
 * Asks for a token only at this copy's own `door`: the port of a saved pairing may be another copy's by now. The
 * saved pairing is the last resort, since its token opens no companion but the one that gave it.
 */
export async function discoverCompanion(
  saved: CompanionPairing | undefined,
  door: HelperDoor | undefined,
  request: typeof fetch = fetch,
): Promise<CompanionPairing> {
  const pairing = door === undefined ? saved : await pairingAt(door, request).catch(() => saved);
  refuseUnless(
    pairing !== undefined,
    "No lighting companion found. Open the installed Lighting companion on this computer. Older versions need the updated lighting download under Advanced recovery. If prompted, allow this site's local-network access.",
  );
  return pairing;
}
