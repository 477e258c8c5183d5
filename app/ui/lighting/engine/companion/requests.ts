import { isSealed } from '../../../../shared/helper-door.ts';
import { companionRefusalCode } from '../../../../shared/lighting/companion-refusals.ts';
import { type CompanionStatus, validateCompanionStatus } from '../../../../shared/lighting/companion-status.ts';
import { REFUSAL_HEADER } from '../../../../shared/refusal.ts';
import { Alarm, tryAgain, wait } from '../../../../shared/waiting.ts';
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

/** A timer that is so late has waited for a page that stood still. */
const LATE_MS = 100;
/** By then such a page has read what came meanwhile. */
const CATCH_UP_MS = 500;

/** Of a page that stood still, the timer comes before the answer that has long arrived: that one is no lost request. */
async function inTime<T>(limitMs: number, ask: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const [request, alarm, due] = [new AbortController(), new Alarm(), performance.now() + limitMs];
  const end = () => request.abort();
  alarm.set(limitMs, () => (performance.now() < due + LATE_MS ? end() : alarm.set(CATCH_UP_MS, end)));
  return ask(request.signal).finally(() => alarm.stop());
}

/** A GET, or with a body a POST. */
export async function askCompanion({ pairing, clientId }: Caller, path: string, body?: unknown): Promise<unknown> {
  const headers = { Authorization: `Bearer ${pairing.token}`, 'X-Corvellan-Client': clientId };
  const request: RequestInit = {
    headers,
    cache: 'no-store',
    // The last word of a page that is being unloaded.
    keepalive: path === '/disconnect',
    ...(body !== undefined && {
      method: 'POST',
      headers: { ...headers, 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    }),
  };
  const limitMs = timeLimits.find(([start]) => path.startsWith(start))?.[1] ?? 2000;
  const { response, text } = await inTime(limitMs, async (signal) => {
    const response = await fetch(pairing.url + path, { ...request, signal });
    if (pairing.seal && !isSealed(response, pairing.seal)) throw new Error('Somebody else answers');
    return { response, text: await response.text() };
  }).catch((cause) => Promise.reject(new CompanionTransportError(cause)));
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
