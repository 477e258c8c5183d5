/*
 * Checks two steps of serving installed files: turning an address into a file path, and turning a
 * file into an HTTP response. The first step is text work that never looks at the disk, so its
 * cases name a folder `/ui` that needn't exist. The second reads real files, written to a
 * temporary folder before its tests and removed after them. The tests leave these files as they
 * are, so they don't depend on each other's order.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { CSP, fileResponse, localPath, ORIGIN } from './asset-router.ts';

describe('the installed file of an address', () => {
  test.each([
    ['/', 'index.html'],
    ['/?output=program&channel=output-2', 'index.html'],
    ['/admin', 'index.html'],
    ['/desktop-backgrounds', 'index.html'],
    ['/assets/index-1a2b.js', 'assets/index-1a2b.js'],
    ['/assets/a%20b.css', 'assets/a b.css'],
    ['/audio/vst3-worklet.js', 'audio/vst3-worklet.js'],
    [`/shared-luts/${'a'.repeat(64)}.cube`, `shared-luts/${'a'.repeat(64)}.cube`],
  ])('%s is installed', (path, file) => expect(localPath(ORIGIN + path, '/ui')).toBe(`/ui/${file}`));

  // Different checks refuse these. `..%2f..%2fsecret` decodes to `../../secret` and falls for its
  // `..` parts. `%5c..%5c` decodes to dots between backslashes, which a split at `/` wouldn't
  // show, so the backslash test has to catch it. `%zz` can't be decoded at all.
  test.each([
    ['/remote'],
    ['/guest'],
    ['/api/accounts'],
    ['/audio/other-worklet.js'],
    ['/shared-luts/ABC.cube'],
    ['/assets/..%2f..%2fsecret'],
    ['/assets/%5c..%5csecret'],
    ['/assets/%00'],
    ['/assets/%zz'],
  ])('%s is not', (path) => expect(localPath(ORIGIN + path, '/ui')).toBeUndefined());

  test('another origin has none', () => expect(localPath('https://example.org/', '/ui')).toBeUndefined());
});

describe('a file in parts', () => {
  let folder: string;
  beforeAll(async () => {
    folder = await mkdtemp(join(tmpdir(), 'files-'));
    // Each byte is the digit of its own offset, so the bodies expected below can be read off the
    // ranges.
    await writeFile(join(folder, 'hymn.wav'), '0123456789');
    await writeFile(join(folder, 'silence.wav'), '');
    await writeFile(join(folder, 'index.html'), '<title>Console</title>');
    await writeFile(join(folder, 'person-worker.js'), '');
  });
  afterAll(() => rm(folder, { recursive: true }));

  // Goes straight to `fileResponse`, past the list of installed addresses, so names such as
  // `hymn.wav` or `.` can be asked for. Of the request's address only the query matters here.
  const ask = (name: string, headers: Record<string, string> = {}, method = 'GET', query = '') =>
    fileResponse(join(folder, name), new Request(`${ORIGIN}/${name}${query}`, { method, headers }));

  // An end past the file is cut: `8-500` stops at min(500, 9) = 9. A suffix counts from the end:
  // `-3` starts at 10 - 3 = 7, `-500` at 0, and `-0` at 10, which is past the last byte and gives
  // 416.
  test.each([
    ['bytes=0-', 206, 'bytes 0-9/10', '0123456789'],
    ['bytes=2-4', 206, 'bytes 2-4/10', '234'],
    ['bytes=8-500', 206, 'bytes 8-9/10', '89'],
    ['bytes=-3', 206, 'bytes 7-9/10', '789'],
    ['bytes=-500', 206, 'bytes 0-9/10', '0123456789'],
    ['bytes=4-2', 416, 'bytes */10', ''],
    ['bytes=10-', 416, 'bytes */10', ''],
    ['bytes=-0', 416, 'bytes */10', ''],
    ['bytes=-', 416, 'bytes */10', ''],
    ['bytes=0-1,4-5', 416, 'bytes */10', ''],
    ['bytes= 0-1', 416, 'bytes */10', ''],
  ])('%s', async (range, status, contentRange, body) => {
    const response = await ask('hymn.wav', { Range: range });
    expect([response.status, response.headers.get('Content-Range')]).toEqual([status, contentRange]);
    expect(await response.text()).toBe(body);
  });

  test('whole, with its type and policy, and once only', async () => {
    const response = await ask('hymn.wav');
    expect(Object.fromEntries(response.headers)).toMatchObject({
      'content-type': 'audio/wav',
      'content-length': '10',
      'accept-ranges': 'bytes',
      'cache-control': 'no-cache',
      'content-security-policy': CSP,
    });
    expect(await response.text()).toBe('0123456789');
    const tag = response.headers.get('ETag') ?? '';
    expect((await ask('hymn.wav', { 'If-None-Match': tag })).status).toBe(304);
    expect((await ask('hymn.wav', { Range: 'bytes=2-4', 'If-Range': tag })).status).toBe(206);
    expect((await ask('hymn.wav', { Range: 'bytes=2-4', 'If-Range': '"older"' })).status).toBe(200);
  });

  test('somebody who has left already gets nothing, and leaves no failure behind', async () => {
    // Aborted before the call, so no read stream is ever opened for it.
    const request = new Request(`${ORIGIN}/hymn.wav`, { signal: AbortSignal.abort() });
    expect((await fileResponse(join(folder, 'hymn.wav'), request)).body).toBeNull();
  });

  test('HEAD tells the size and sends nothing', async () => {
    const response = await ask('hymn.wav', {}, 'HEAD');
    expect([response.headers.get('Content-Length'), await response.text()]).toEqual(['10', '']);
  });

  test('an empty file is empty, a missing one 404, a folder too', async () => {
    // With size 0 the end is -1 and the length -1 - 0 + 1 = 0. The body must be null, as a stream
    // can't read up to -1.
    expect(await (await ask('silence.wav')).text()).toBe('');
    expect(await (await ask('gone.wav')).text()).toBe('Bundled file unavailable');
    expect(await (await ask('.')).text()).toBe('Not found');
  });

  test('outputs get a process of their own, the segmentation worker may compile', async () => {
    const opener = 'Cross-Origin-Opener-Policy';
    // The query decides this, not the file: the same page without it goes without the header.
    expect((await ask('index.html', {}, 'GET', '?output=program')).headers.get(opener)).toBe('same-origin');
    expect((await ask('index.html')).headers.get(opener)).toBeNull();
    const policy = (await ask('person-worker.js')).headers.get('Content-Security-Policy');
    expect(policy).toContain("script-src 'self' 'wasm-unsafe-eval'");
  });
});
