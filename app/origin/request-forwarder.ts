import { decodePath, ORIGIN } from './asset-router.ts';

export type Fetch = (request: Request, headers: Headers) => Promise<Response>;

const reads = ['GET', 'HEAD', 'OPTIONS'];

/**
 * The headers to forward a request with; nothing when it must be refused. Only a page of the service origin may change
 * anything under `/api/`: `Sec-Fetch-Site` is the browser's own word for who asks, which no page can forge.
 */
export function forwardingOptions(request: Request): { readonly headers: Headers } | undefined {
  const headers = new Headers(request.headers);
  if (reads.includes(request.method)) return { headers };
  const { pathname } = new URL(request.url);
  const decoded = decodePath(pathname);
  if (decoded === undefined) return;
  const trusted = headers.get('Sec-Fetch-Site') === 'same-origin';
  const ownOrigin = (headers.get('Origin') ?? ORIGIN) === ORIGIN;
  // The service reads an encoded path as the plain one.
  const isApi = [pathname, decoded].some((path) => path.startsWith('/api/'));
  if (isApi && !(trusted && ownOrigin)) return;
  if (trusted) headers.set('Origin', ORIGIN);
  return { headers };
}

export async function forwardRequest(request: Request, fetch: Fetch): Promise<Response> {
  const options = forwardingOptions(request);
  return options
    ? fetch(request, options.headers)
    : Response.json({ error: 'Same-origin request required.' }, { status: 403 });
}
