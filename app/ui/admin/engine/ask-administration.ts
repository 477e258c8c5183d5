import { demandOfService, type Question } from '../../shell/engine/ask-service.ts';

/** A request under `/api/admin/`. Fails in the service's own words, else in those given. */
export const askAdministration = (
  fetch: typeof globalThis.fetch,
  path: string,
  otherwise: string,
  question?: Question,
): Promise<Response> => demandOfService(fetch, `/api/admin/${path}`, otherwise, question);
