import { asRecord, type Loose } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { said } from '../../shell/engine/ask-service.ts';

type Asking = {
  readonly method?: 'POST' | 'DELETE' /** A file as it is, anything else as JSON. */;
  readonly body?: object;
};

/** A request under `/api/admin/`. Fails in the service's own words, else in those given. It takes as long as it takes. */
export async function askAdministration(
  fetch: typeof globalThis.fetch,
  path: string,
  otherwise: string,
  { body, method = body && 'POST' }: Asking = {},
): Promise<Response> {
  const isFile = body instanceof Blob;
  const response = await fetch(`/api/admin/${path}`, {
    method,
    cache: 'no-store',
    headers: body && { 'Content-Type': isFile ? 'application/octet-stream' : 'application/json' },
    body: isFile ? body : JSON.stringify(body),
  }).catch(() => undefined);
  if (response?.ok) return response;
  throw new Refusal(said((await fieldsOf(response)).error, otherwise));
}

/** None, when the answer can't be read. */
export const fieldsOf = async (response: Response | undefined): Promise<Loose> =>
  asRecord(await response?.json().catch(() => undefined));
