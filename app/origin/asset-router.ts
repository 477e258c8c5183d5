import { createReadStream, type Stats } from 'node:fs';
import { access, constants, readFile, stat } from 'node:fs/promises';
import { basename, join, resolve, sep } from 'node:path';
import { Readable } from 'node:stream';
import { settings } from '../settings.ts';
import { mediaTypeOf } from '../shared/media-types.ts';

/** The https origin that the interface lives under. */
export const ORIGIN = settings.serviceOrigin;

/** Whether an address is on the service origin. */
export const trusted = (address: string): boolean => URL.canParse(address) && new URL(address).origin === ORIGIN;

/** What an installed page may load and reach. */
export const CSP = [
  "default-src 'self'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob: https:",
  "media-src 'self' blob: data: https:",
  "font-src 'self' data:",
  "connect-src 'self' data: blob: https: wss: http://127.0.0.1:* http://localhost:*",
  "worker-src 'self' blob:",
  'frame-src https:',
  "object-src 'none'",
  "base-uri 'self'",
].join('; ');

/** Person segmentation compiles its model runner, which no other script may. */
const WORKER_CSP = CSP.replace("script-src 'self'", "script-src 'self' 'wasm-unsafe-eval'");

/** Addresses that show the interface page. It reads the address itself. */
const pages = new Set(['/', '/admin', '/desktop-backgrounds', '/index.html']);

/** Everything else that is installed. What isn't listed belongs to the service. */
const files = [
  /^\/(assets|shared-backgrounds|ofl|fonts|landing)\//,
  /^\/audio\/(instrument|studio-restoration|studio-dynamics|vst3|multitrack|windows-input)-worklet\.js$/,
  /^\/audio\/song-pack\/(kick|snare|hat|open-hat|clap|tom|shaker|cymbal)\.wav$/,
  /^\/audio\/song-pack\/(worship-groove-80|pop-groove-100|dance-groove-120|half-time-140)\.wav$/,
  /^\/vision\/(person-worker\.js|selfie_segmenter_landscape\.tflite|litert_wasm_internal\.(js|wasm)|manifest\.json|LICENSE\.txt)$/,
  /^\/shared-luts\/(catalog\.json|[0-9a-f]{64}\.cube)$/,
  /^\/(favicon\.svg|output-receiver\.html|asio\/compatible\.svg)$/,
];

/** The installed file that an address of the service origin stands for, whether or not it exists. */
export function localPath(address: string, folder: string): string | undefined {
  const { origin, pathname } = new URL(address);
  const path = decodePath(pathname);
  if (origin !== ORIGIN || path === undefined) return;
  if (/[\\\0]/.test(path) || path.split('/').includes('..')) return;
  if (pages.has(path)) return resolve(folder, 'index.html');
  if (!files.some((pattern) => pattern.test(path))) return;
  const file = resolve(folder, `.${path}`);
  return file.startsWith(resolve(folder) + sep) ? file : undefined;
}

/** A path as it reads; nothing when its encoding is broken. */
export function decodePath(pathname: string): string | undefined {
  try {
    return decodeURIComponent(pathname);
  } catch {
    return;
  }
}

/** Answers with one installed file, or with the part of it that was asked for. */
export async function fileResponse(file: string, request: Request): Promise<Response> {
  // Taken before anything is awaited: a reader who leaves meanwhile must not leave the file open.
  const { signal } = request;
  let info: Stats;
  try {
    await access(file, constants.R_OK);
    info = await stat(file);
  } catch {
    return new Response('Bundled file unavailable', { status: 404 });
  }
  if (!info.isFile()) return new Response('Not found', { status: 404 });

  const { size } = info;
  const tag = `"${size.toString(16)}-${Math.trunc(info.mtimeMs).toString(16)}"`;
  const headers = fileHeaders(file, tag, request);
  if (request.headers.get('If-None-Match') === tag) return new Response(null, { status: 304, headers });

  const range = readRange(request, tag, size);
  if (range === 'unsatisfiable') {
    headers.set('Content-Range', `bytes */${size}`);
    return new Response(null, { status: 416, headers });
  }
  const { start, end } = range ?? { start: 0, end: size - 1 };
  headers.set('Content-Length', String(end - start + 1));
  if (range) headers.set('Content-Range', `bytes ${start}-${end}/${size}`);
  // A stream for somebody who has left already would fail unheard, and end this program.
  const empty = request.method === 'HEAD' || size === 0 || signal.aborted;
  const body = empty ? null : Readable.toWeb(createReadStream(file, { start, end, signal }));
  return new Response(body as BodyInit | null, { status: range ? 206 : 200, headers });
}

/**
 * What a page can't do without. When windows that open together ask for a file that is just being cached, Chromium now
 * and then fails one of them (ERR_CACHE_READ_FAILURE).
 */
const UNCACHED = /\.(js|css|woff2)$/;

function fileHeaders(file: string, tag: string, request: Request): Headers {
  const headers = new Headers({
    'Content-Type': mediaTypeOf(file),
    'Accept-Ranges': 'bytes',
    'Cache-Control': UNCACHED.test(file) ? 'no-store' : 'no-cache',
    'Content-Security-Policy': basename(file) === 'person-worker.js' ? WORKER_CSP : CSP,
    ETag: tag,
  });
  // An output in a process of its own goes on painting while the console is busy.
  if (new URL(request.url).searchParams.get('output') === 'program') {
    headers.set('Cross-Origin-Opener-Policy', 'same-origin');
  }
  return headers;
}

type Range = { readonly start: number; readonly end: number };

function readRange(request: Request, tag: string, size: number): Range | 'unsatisfiable' | undefined {
  const wanted = request.headers.get('Range');
  // A reader who holds an older file's beginning needs the whole new one.
  if (wanted === null || (request.headers.get('If-Range') ?? tag) !== tag) return;
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(wanted) ?? [];
  if (!first && !last) return 'unsatisfiable';
  const start = first ? Number(first) : Math.max(0, size - Number(last));
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1;
  return start > end || start >= size ? 'unsatisfiable' : { start, end };
}

/** Fails when the interface page, or something that it begins with, isn't installed: its window would stay empty. */
export async function checkInterface(folder: string): Promise<void> {
  const page = await readFile(join(folder, 'index.html'), 'utf8');
  await Promise.all((page.match(/\/assets\/[^"]+/g) ?? []).map((path) => access(join(folder, path))));
}
