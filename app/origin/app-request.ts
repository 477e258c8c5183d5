import { existsSync } from 'node:fs';
import { offlineWorkerPath } from '../shared/offline-worker.ts';
import { fileResponse, localPath } from './asset-router.ts';
import { type Fetch, forwardRequest } from './request-forwarder.ts';

/** Where answers come from. A store that this computer doesn't have is absent. */
export type AppSources = {
  /** The folder of the installed interface. */
  readonly ui: string;
  /** Files that phones sent to this computer. */
  readonly phoneMedia?: { fileForUrl(address: string): Promise<string | undefined> };
  /** Downloaded motion backgrounds beside the shipped ones. */
  readonly backgrounds?: {
    catalog(): readonly unknown[];
    localFile(path: string, digest: string | null): Promise<string | undefined>;
    bundledVersion(path: string, digest: string): boolean;
  };
  /** Where the console sends what it has recorded. Nothing for other requests. */
  readonly recordings?: { take(request: Request): Promise<Response | undefined> };
  /** The service itself. */
  readonly service: Fetch;
};

/** The answer to any request at the service origin. Fails when the service can't be reached. */
export async function handleAppRequest(request: Request, sources: AppSources): Promise<Response> {
  const { pathname } = new URL(request.url);
  const local = ['GET', 'HEAD'].includes(request.method)
    ? await localResponse(request, sources)
    : await sources.recordings?.take(request);
  if (local) return local;
  if (pathname === offlineWorkerPath) return new Response('Desktop uses installed assets', { status: 404 });
  return forwardRequest(request, sources.service);
}

async function localResponse(request: Request, sources: AppSources): Promise<Response | undefined> {
  const { pathname } = new URL(request.url);
  if (pathname.startsWith('/remote-media/')) {
    const file = await sources.phoneMedia?.fileForUrl(request.url);
    return file ? fileResponse(file, request) : new Response('Local media unavailable', { status: 404 });
  }
  if (pathname.startsWith('/shared-backgrounds/')) {
    const background = await backgroundResponse(request, sources);
    if (background) return background;
  }
  const file = localPath(request.url, sources.ui);
  // A LUT that isn't installed may be one that the service has published.
  if (file === undefined || (pathname.endsWith('.cube') && !existsSync(file))) return;
  return fileResponse(file, request);
}

/** A downloaded background. The shipped ones are installed files like any other. */
async function backgroundResponse(request: Request, { backgrounds }: AppSources): Promise<Response | undefined> {
  if (!backgrounds) return;
  const { pathname, searchParams } = new URL(request.url);
  if (pathname === '/shared-backgrounds/catalog.json') {
    const headers = { 'Content-Type': 'application/json', 'Cache-Control': 'no-store' };
    return new Response(request.method === 'HEAD' ? null : JSON.stringify(backgrounds.catalog()), { headers });
  }
  const digest = searchParams.get('background');
  const file = await backgrounds.localFile(pathname, digest);
  if (file) return fileResponse(file, request);
  if (digest !== null && !backgrounds.bundledVersion(pathname, digest)) {
    return new Response('Background version unavailable', { status: 404 });
  }
}
