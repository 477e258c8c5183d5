import { asRecord, isRecord, type Loose } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';

type Fetch = typeof globalThis.fetch;

export type Question = {
  readonly method?: 'POST' | 'DELETE';
  /** A file or a form as it is, anything else as JSON. */
  readonly body?: object;
  /** Without one, it takes as long as it takes. */
  readonly signal?: AbortSignal;
  /** It must get out of a window that closes at once. */
  readonly keepalive?: boolean;
};

export type ServiceReply = {
  readonly ok: boolean;
  /** 0 when nobody answered. */
  readonly status: number;
  /** Absent when the reply was no JSON record. */
  readonly body: Loose | undefined;
};

const PATIENCE_MS = 15_000;
/** The browser refuses to keep more than 64 KB alive, and a character may take three bytes. */
const LONGEST_LAST_WORD = 16_000;

/** The one way to the web service, with the browser's own session. Never fails: nothing when nobody answers. */
export async function requestService(
  fetch: Fetch,
  path: string,
  { body, method = body && 'POST', ...question }: Question = {},
): Promise<Response | undefined> {
  try {
    return await fetch(path, { method, cache: 'no-store', ...(body && bodyOf(body)), ...question });
  } catch {
    return undefined;
  }
}

function bodyOf(body: object): Pick<RequestInit, 'body' | 'headers'> {
  if (body instanceof FormData) return { body };
  if (body instanceof Blob) return { body, headers: { 'content-type': 'application/octet-stream' } };
  return { body: JSON.stringify(body), headers: { 'content-type': 'application/json' } };
}

/** For whoever reads the reply, also a refusal. Never fails: no answer is an answer too. */
export async function askService(fetch: Fetch, path: string, post?: object): Promise<ServiceReply> {
  const response = await requestService(fetch, path, {
    body: post,
    signal: AbortSignal.timeout(PATIENCE_MS),
    keepalive: post && JSON.stringify(post).length < LONGEST_LAST_WORD,
  });
  const body: unknown = await response?.json().catch(() => undefined);
  return { ok: response?.ok ?? false, status: response?.status ?? 0, body: isRecord(body) ? body : undefined };
}

/** For whoever can't go on without it. Fails in the service's own words, else in those given. */
export async function demandOfService(
  fetch: Fetch,
  path: string,
  otherwise: string,
  question?: Question,
): Promise<Response> {
  const response = await requestService(fetch, path, question);
  if (response?.ok) return response;
  throw new Refusal(said((await fieldsOf(response)).error, otherwise));
}

/** None, when the answer can't be read. */
export const fieldsOf = async (response: Response | undefined): Promise<Loose> =>
  asRecord(await response?.json().catch(() => undefined));

/** A sentence from the reply, or the one that stands in for it. */
export function said(text: unknown, otherwise: string): string {
  return typeof text === 'string' && text ? text : otherwise;
}
