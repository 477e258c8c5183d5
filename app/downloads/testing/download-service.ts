import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { onTestFinished } from 'vitest';
import type { Fetch } from '../../origin/request-forwarder.ts';
import { serviceConnection } from '../../origin/service-connection.ts';

export const sha256Of = (bytes: Uint8Array): string => createHash('sha256').update(bytes).digest('hex');

export function publish(file: string, content: string | Uint8Array): void {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, content);
}

/** What the way from the service makes of a file's bytes. */
export type Mishap = (bytes: Uint8Array<ArrayBuffer>, headers: Headers) => Response;

export const mishaps = {
  breaksOff: (bytes, headers) => {
    const start = (stream: ReadableStreamDefaultController) => stream.enqueue(bytes.subarray(0, bytes.length / 2));
    return new Response(new ReadableStream({ start, pull: (stream) => stream.error(new Error('aborted')) }), {
      headers,
    });
  },
  changesAByte: (bytes, headers) => new Response(bytes.with(50, 7), { headers }),
  goesOn: (bytes, headers) => new Response(new Blob([bytes, 'more']), { headers }),
  tellsNoLength: (bytes) => new Response(bytes),
  tellsAnotherLength: (bytes) => new Response(bytes, { headers: { 'Content-Length': '5' } }),
  redirects: () => Response.redirect('https://elsewhere.test/'),
} satisfies Record<string, Mishap>;

/** The way to a real service. Lists and feeds always arrive whole. */
export function wayTo(port: number) {
  const way: { mishap?: Mishap; readonly asked: string[]; readonly service: Fetch } = {
    asked: [],
    async service(request, headers) {
      way.asked.push(request.url);
      const response = await serviceConnection({ port })(request, headers);
      if (!way.mishap || request.url.endsWith('.json')) return response;
      return way.mishap(new Uint8Array(await response.arrayBuffer()), response.headers);
    },
  };
  return way;
}

/** Makes the folder a disk of 64 kB until the test ends. `false`: this account may not. */
export function makeTinyDisk(folder: string): boolean {
  mkdirSync(folder, { recursive: true });
  if (spawnSync('mount', ['-t', 'tmpfs', '-o', 'size=64k', 'tmpfs', folder]).status !== 0) return false;
  onTestFinished(() => void spawnSync('umount', [folder]));
  return true;
}
