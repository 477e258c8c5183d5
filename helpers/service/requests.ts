import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { settings } from '../../app/settings.ts';

export type Fields = Readonly<Record<string, unknown>>;

/** A request that can't be done, with the sentence that its sender reads. */
export class Refusal extends Error {
  readonly status: ContentfulStatusCode;
  readonly details: Fields;

  constructor(status: ContentfulStatusCode, message: string, details: Fields = {}) {
    super(message);
    this.status = status;
    this.details = details;
  }
}

export function isRecord(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The fields of a JSON body; none when it is anything else. */
export async function readFields(c: Context): Promise<Fields> {
  const body: unknown = await c.req.json().catch(() => undefined);
  return isRecord(body) ? body : {};
}

export const text = (value: unknown): string => (typeof value === 'string' ? value : '');

/** An e-mail address as accounts know it: the owner key of everything that an account keeps. */
export const emailOf = (value: unknown): string => text(value).trim().toLowerCase();

/** Who asks, and where. What the desktop program passes on comes from this computer. */
export function connection(c: Context) {
  const { remoteAddress = '', localPort } = (c.env as HttpBindings).incoming.socket;
  return {
    device: remoteAddress,
    isThisComputer: /^(::ffff:)?127\.|^::1$/.test(remoteAddress),
    ownAddress: `http://127.0.0.1:${localPort}`,
  };
}

export const atMost = (megabytes: number): MiddlewareHandler =>
  bodyLimit({
    maxSize: megabytes * 2 ** 20,
    onError: () => {
      throw new Refusal(413, `More than ${megabytes} MB can't be sent here.`);
    },
  });

/** Refuses what a foreign page sends in the name of whoever is signed in. Programs that are no browsers pass. */
export const ownPagesOnly: MiddlewareHandler = async (c, next) => {
  const { 'sec-fetch-site': site = 'same-origin', origin, host } = c.req.header();
  const changes = !['GET', 'HEAD', 'OPTIONS'].includes(c.req.method);
  if (changes && !(site === 'same-origin' && isOwnOrigin(origin, host))) {
    throw new Refusal(403, 'Same-origin request required.');
  }
  await next();
};

function isOwnOrigin(origin: string | undefined, host: string | undefined): boolean {
  if (origin === undefined || origin === settings.serviceOrigin) return true;
  return URL.canParse(origin) && new URL(origin).host === host;
}
