/*
 * Starts the real service on a temporary folder and a free port, and gives tests browsers to talk
 * to it. A browser without an address uses the network; one with an address hands its request
 * straight to the service's `fetch`, with a made-up socket that names the remote device. Both go
 * through `TestBrowser`, which carries cookies from one answer to the next request.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';
import type { ServiceOptions } from '../app.ts';
import { startService } from '../server.ts';

/** As on a computer that nobody has set up for other devices. */
export const closedReach = { networkAddress: '', guestAddress: '', httpsPort: 0, httpsCertificate: '', httpsKey: '' };
/**
 * Has a network address, unlike `closedReach`. A test that wants the closed one passes it as
 * `reach`.
 */
const openReach = { ...closedReach, networkAddress: 'http://127.0.0.1' };

/** A listening service with its own data folder and a clock that tests turn. Ends with its test. */
export async function openService(options: Partial<ServiceOptions> = {}) {
  const folder = mkdtempSync(join(tmpdir(), 'service-'));
  const [data, ui, packs] = [join(folder, 'data'), join(folder, 'ui'), join(folder, 'packs')];
  mkdirSync(ui);
  writeFileSync(join(ui, 'index.html'), '<title>Console</title>');
  writeFileSync(join(ui, 'guest.html'), '<title>Guest</title>');
  const clock = { now: Date.UTC(2026, 2, 1, 9) };
  // `options` comes last, so a test can replace any of these. `now` reads `clock.now` at each
  // call, which lets a test turn the time while the service runs.
  const start = () => startService({ data, ui, packs, reach: openReach, port: 0, now: () => clock.now, ...options });
  let service = await start();
  // Closes whichever service is current, also after a restart, and only then removes the folder it
  // was using.
  onTestFinished(async () => {
    await service.close();
    rmSync(folder, { recursive: true });
  });
  return {
    folder,
    data,
    ui,
    packs,
    clock,
    // Asked anew each time, since a restart may end up on another port.
    port: () => Number(new URL(service.address).port),
    /** On this computer, unless the address of another device is given. */
    browser: (remoteAddress?: string, by: 'https' | 'http' = 'https') =>
      new TestBrowser(async (path, init) =>
        remoteAddress
          ? service.fetch(new Request(service.address + path, init), {
              incoming: { socket: { remoteAddress, ...(by === 'https' && { encrypted: true }) } },
            })
          : fetch(service.address + path, init),
      ),
    /** What the desktop program passes on. */
    console: () =>
      new TestBrowser(async (path, init) =>
        service.fetch(new Request(service.address + path, init), { ownAddress: service.address }),
      ),
    // The data folder and the clock stay the same. Browsers made earlier go on working, as they
    // look up `service` at each request.
    async restart() {
      await service.close();
      service = await start();
    },
  };
}

type Answer = { readonly status: number; readonly headers: Headers; readonly body: Record<string, unknown> };

type Send = (path: string, init: RequestInit) => Promise<Response>;

/** Keeps cookies, as a browser does. */
export class TestBrowser {
  readonly #send: Send;
  readonly #cookies = new Map<string, string>();

  constructor(send: Send) {
    this.#send = send;
  }

  async fetch(path: string, init: RequestInit = {}): Promise<Response> {
    const headers = new Headers(init.headers);
    // Replaces any Cookie header that the caller gave.
    headers.set('Cookie', [...this.#cookies].map(([name, value]) => `${name}=${value}`).join('; '));
    const response = await this.#send(path, { ...init, headers });
    for (const cookie of response.headers.getSetCookie()) {
      // Takes name and value up to the first semicolon: `id=abc; Path=/` is kept as `id` with
      // `abc`.
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(cookie) ?? [];
      if (/max-age=0/i.test(cookie)) this.#cookies.delete(name);
      else this.#cookies.set(name, value);
    }
    return response;
  }

  async get(path: string): Promise<Answer> {
    return answer(await this.fetch(path));
  }

  async post(path: string, fields: unknown, headers?: HeadersInit): Promise<Answer> {
    return answer(await this.fetch(path, { method: 'POST', body: JSON.stringify(fields), headers }));
  }
}

/**
 * Fails on an answer that isn't JSON, so pages and files have to be asked for with `fetch`.
 */
async function answer(response: Response): Promise<Answer> {
  return { status: response.status, headers: response.headers, body: await response.json() };
}
