import { isIP } from 'node:net';
import type { HttpBindings } from '@hono/node-server';
import type { Context, MiddlewareHandler } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { isOfOwnUser } from '../../app/origin/own-user.ts';
import { settings } from '../../app/settings.ts';
import type { RefusalCode } from '../../app/shared/refusal.ts';
import { addressOf, deviceAt } from './network/addresses.ts';

export type Fields = Readonly<Record<string, unknown>>;

/** A request that can't be done, with the sentence that its sender reads. */
export class HttpRefusal extends Error {
  readonly status: ContentfulStatusCode;
  readonly details: Fields;

  constructor(status: ContentfulStatusCode, message: string, details: Fields & { code?: RefusalCode } = {}) {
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
  const json = await c.req.text().catch(() => '');
  if (isTooDeep(json)) throw new HttpRefusal(400, 'The message is nested too deeply.');
  try {
    const body: unknown = JSON.parse(json);
    return isRecord(body) ? body : {};
  } catch {
    return {};
  }
}

/** Far more than any of our records has, and far less than overflows the stack of whoever walks one. */
const DEEPEST = 100;

function isTooDeep(json: string): boolean {
  let [depth, isQuoted] = [0, false];
  for (let at = 0; at < json.length && depth <= DEEPEST; at += 1) {
    const sign = json[at];
    if (sign === '"') isQuoted = !isQuoted;
    else if (isQuoted) at += sign === '\\' ? 1 : 0;
    else if (sign === '[' || sign === '{') depth += 1;
    else if (sign === ']' || sign === '}') depth -= 1;
  }
  return depth > DEEPEST;
}

export const text = (value: unknown): string => (typeof value === 'string' ? value : '');

/** An e-mail address as accounts know it: the owner key of everything that an account keeps. */
export const emailOf = (value: unknown): string => text(value).trim().toLowerCase();

/** A name that somebody typed on another device, as one line that can't disguise itself in the operator's list. */
export const nameOf = (value: unknown): string =>
  text(value)
    .replace(/[\p{Cc}\p{Bidi_Control}\s]+/gu, ' ')
    .trim();

/** `device`: all addresses that it may have count as one. */
export type Asker = { readonly device: string; readonly isThisComputer: boolean };

/** Of a request that came by the host's own line. `ownAddress`: where browsers of this computer find the service. */
export type HostBindings = HttpBindings & { readonly ownAddress: string };

/** Who asks, and where. What the desktop program passes on comes from this computer. */
export function connection(c: Context) {
  const { incoming, ownAddress } = c.env as HttpBindings & Partial<HostBindings>;
  if (ownAddress !== undefined) {
    const device = 'the console';
    return {
      address: device,
      device,
      guesser: device,
      isThisComputer: true,
      isHost: true,
      isEncrypted: false,
      ownAddress,
    };
  }
  const { socket } = incoming;
  const { remoteAddress = '', localPort } = socket;
  const isThisComputer = /^(::ffff:)?127\.|^::1$/.test(remoteAddress);
  return {
    address: remoteAddress,
    device: deviceAt(remoteAddress),
    /** Whose wrong passwords count together: a stranger has as many addresses as they like. */
    guesser: isThisComputer ? 'this computer' : 'other devices',
    isThisComputer,
    isHost: false,
    isEncrypted: 'encrypted' in socket,
    ownAddress: `http://127.0.0.1:${localPort}`,
  };
}

/**
 * Whether the operator asks, by the console or in a browser of their own. Anybody else with a login on this computer can
 * make an account too. The host has looked at that already.
 */
export function isOperator(c: Context): boolean {
  const { isThisComputer, isHost } = connection(c);
  return isHost || (isThisComputer && isOfOwnUser((c.env as HttpBindings).incoming.socket));
}

export const atMost = (megabytes: number): MiddlewareHandler =>
  bodyLimit({
    maxSize: megabytes * 2 ** 20,
    onError: () => {
      throw new HttpRefusal(413, `More than ${megabytes} MB can't be sent here.`);
    },
  });

/** Two of the largest bodies that any route takes. */
const MOST_BYTES_UNDER_WAY = 64 * 2 ** 20;
/** Of all other devices together. */
const MOST_BYTES_OF_OTHERS = 4 * MOST_BYTES_UNDER_WAY;
/** A phone's command. All connections together hold few enough of them: no stranger's load keeps an approved phone out. */
const SMALL_BODY = 64 * 2 ** 10;

/** A body is read before anybody knows whose it is: another device must not fill the memory with many at once. */
export function fewBodiesAtOnce(): MiddlewareHandler {
  const underWay = new Set<{ readonly device: string; readonly bytes: number }>();
  return async (c, next) => {
    const { device, isThisComputer } = connection(c);
    const { 'content-length': length = 0, 'transfer-encoding': inPieces } = c.req.header();
    const body = { device, bytes: inPieces ? MOST_BYTES_UNDER_WAY / 2 : Number(length) };
    if (isThisComputer || body.bytes === 0) return next();
    const sumOf = (bodies: readonly (typeof body)[]) => bodies.reduce((sum, { bytes }) => sum + bytes, 0);
    const all = [...underWay];
    const isFull = sumOf(all.filter((other) => other.device === device)) >= MOST_BYTES_UNDER_WAY;
    const isCrowded = body.bytes > SMALL_BODY && sumOf(all) >= MOST_BYTES_OF_OTHERS;
    if (isFull || isCrowded) throw new HttpRefusal(429, 'Too much is being sent at once.');
    underWay.add(body);
    await next().finally(() => underWay.delete(body));
  };
}

/**
 * Refuses a request under a name that isn't ours. Whoever owns a name can point it at this computer, and their page would
 * then be of the same origin as the service.
 * @param addresses what the owner has set for other devices
 */
export function ownNamesOnly(addresses: readonly (string | undefined)[]): MiddlewareHandler {
  const names = ['http://localhost', ...addresses].flatMap((address = '') => addressOf(address)?.hostname ?? []);
  // The host passes on what its pages ask under the console's own name. With a port behind it, it is another's page.
  const consoleHost = new URL(settings.serviceOrigin).host;
  return async (c, next) => {
    const { hostname, host } = new URL(c.req.url);
    if (!isIP(hostname.replace(/^\[|\]$/g, '')) && !names.includes(hostname) && host !== consoleHost) {
      throw new HttpRefusal(421, 'This service doesn’t answer under that name.');
    }
    await next();
  };
}

/** Refuses what a foreign page sends in the name of whoever is signed in. Programs that are no browsers pass. */
export const ownPagesOnly: MiddlewareHandler = async (c, next) => {
  const { 'sec-fetch-site': site = 'same-origin', origin, host } = c.req.header();
  const changes = !['GET', 'HEAD', 'OPTIONS'].includes(c.req.method);
  if (changes && !(site === 'same-origin' && isOwnOrigin(origin, host))) {
    throw new HttpRefusal(403, 'Same-origin request required.');
  }
  await next();
};

function isOwnOrigin(origin: string | undefined, host: string | undefined): boolean {
  if (origin === undefined || origin === settings.serviceOrigin) return true;
  return URL.canParse(origin) && new URL(origin).host === host;
}
