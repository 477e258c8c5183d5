import { isSealed } from '../../../../shared/helper-door.ts';
import { companionRefusalCode } from '../../../../shared/lighting/companion-refusals.ts';
import { type CompanionStatus, validateCompanionStatus } from '../../../../shared/lighting/companion-status.ts';
import { REFUSAL_HEADER } from '../../../../shared/refusal.ts';
import { tryAgain, wait } from '../../../../shared/waiting.ts';
import type { CompanionPairing } from '../../model/pairing.ts';
import { CompanionHttpError, CompanionTransportError, describeCompanionError } from './companion-errors.ts';

/** Who asks, and whom. */
export type Caller = { readonly pairing: CompanionPairing; readonly clientId: string };

export const RETRY_MS = 100;
const POLL_MS = 400;

/** The first that fits. Smart lights and their makers' clouds take their time. */
const timeLimits = [
  ['/geeni/import-cloud', 25_000],
  ['/geeni/', 15_000],
  ['/smart/', 12_000],
  ['/hue/', 45_000],
  ['/status', 750],
] as const;

/** A GET, or with a body a POST. */
export async function askCompanion({ pairing, clientId }: Caller, path: string, body?: unknown): Promise<unknown> {
  const headers = { Authorization: `Bearer ${pairing.token}`, 'X-Corvellan-Client': clientId };
  const request: RequestInit = {
    headers,
    cache: 'no-store',
    signal: AbortSignal.timeout(timeLimits.find(([start]) => path.startsWith(start))?.[1] ?? 2000),
    // The last word of a page that is being unloaded.
    keepalive: path === '/disconnect',
    ...(body !== undefined && {
      method: 'POST',
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    }),
  };
  const { response, text } = await fetch(pairing.url + path, request)
    .then(async (response) => {
      if (pairing.seal && !isSealed(response, pairing.seal)) throw new Error('Somebody else answers');
      return { response, text: await response.text() };
    })
    .catch((cause) => Promise.reject(new CompanionTransportError(cause)));
  if (response.ok) return JSON.parse(text);
  const code = companionRefusalCode(response.headers.get(REFUSAL_HEADER), text);
  throw new CompanionHttpError(response.status, text.slice(0, 240) || 'Companion request failed', code);
}

const isPassing = (problem: unknown): boolean =>
  problem instanceof CompanionTransportError ||
  (problem instanceof CompanionHttpError && (problem.status === 429 || problem.status >= 500));

export function readCompanionStatus(caller: Caller): Promise<CompanionStatus> {
  const read = async () => validateCompanionStatus(await askCompanion(caller, '/status'));
  return tryAgain({ restMs: RETRY_MS, tries: 3 }, read, isPassing);
}

/** `error`: for the operator. The error itself would reach the page as another kind. */
export type StatusNews = { readonly status: CompanionStatus } | { readonly error: string };

/** Until the first failure. These reads are also how the companion knows that its console is alive. */
export async function pollCompanionStatus(
  caller: Caller,
  tell: (news: StatusNews) => void,
  isOpen = () => true,
): Promise<void> {
  while (isOpen()) {
    const news = await readCompanionStatus(caller).then(
      (status) => ({ status }),
      (problem: unknown) => ({ error: describeCompanionError(problem, 'Companion unavailable') }),
    );
    tell(news);
    if ('error' in news) return;
    await wait(POLL_MS);
  }
}
