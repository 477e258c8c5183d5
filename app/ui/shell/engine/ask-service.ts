import { isRecord } from '../../../shared/record.ts';

export type ServiceReply = {
  readonly ok: boolean;
  /** 0 when nobody answered. */
  readonly status: number;
  /** Absent when the reply was no JSON record. */
  readonly body: Readonly<Record<string, unknown>> | undefined;
};

const PATIENCE_MS = 15_000;
/** The browser refuses to keep more than 64 KB alive, and a character may take three bytes. */
const LONGEST_LAST_WORD = 16_000;

/** Asks the web service, with the browser's own session. Never throws: no answer is an answer too. */
export async function askService(fetch: typeof globalThis.fetch, path: string, post?: object): Promise<ServiceReply> {
  try {
    const json = post && JSON.stringify(post);
    const request: RequestInit = json
      ? // Signing out must reach the service even when the window closes at once.
        {
          method: 'POST',
          headers: { 'content-type': 'application/json' },
          body: json,
          keepalive: json.length < LONGEST_LAST_WORD,
        }
      : { cache: 'no-store' };
    const response = await fetch(path, { ...request, signal: AbortSignal.timeout(PATIENCE_MS) });
    const body: unknown = await response.json().catch(() => undefined);
    return { ok: response.ok, status: response.status, body: isRecord(body) ? body : undefined };
  } catch {
    return { ok: false, status: 0, body: undefined };
  }
}

/** A sentence from the reply, or the one that stands in for it. */
export function said(text: unknown, otherwise: string): string {
  return typeof text === 'string' && text ? text : otherwise;
}
