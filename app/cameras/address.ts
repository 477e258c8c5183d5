import { createHash } from 'node:crypto';
import { lookup } from 'node:dns/promises';
import { isIP, isIPv4 } from 'node:net';
import { refuseUnless } from '../shared/refusal.ts';

export type Login = { readonly username: string; readonly password: string };

/** Whatever a camera, a file or a page says passes through here. */
export function text(value: unknown, longest = 120): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they would break a header or a line
  const plain = String(value ?? '').replace(/[\u0000-\u001f]/g, '');
  return plain.trim().slice(0, longest);
}

/** Where rented computers keep their keys. */
const METADATA_SERVICE = '169.254.169.254';

export function privateAddress(host: string, loopback = false): boolean {
  if (!isIPv4(host) || host === METADATA_SERVICE) return false;
  return /^(10|192\.168|169\.254|172\.(1[6-9]|2\d|3[01]))\./.test(host) || (loopback && host.startsWith('127.'));
}

const parse = (address: string): URL => new URL(address.includes('://') ? address : `http://${address}`);

/** The address of a camera's device service, in the form in which it is kept. */
export function endpoint(value: string, loopback = false): string {
  const url = parse(value);
  if (url.pathname === '/') url.pathname = '/onvif/device_service';
  const isPlain = /^https?:$/.test(url.protocol) && !url.username && !url.password && !url.hash;
  refuseUnless(
    isPlain && privateAddress(url.hostname, loopback) && url.href.length <= 1024,
    'Use a camera address on your local network.',
  );
  return url.href;
}

/** A name is looked up once and not kept: later it might lead elsewhere. */
export async function typedEndpoint(typed: string, loopback: boolean): Promise<string> {
  const url = parse(typed);
  if (!isIP(url.hostname)) url.hostname = (await lookup(url.hostname, { family: 4 })).address;
  return endpoint(url.href, loopback);
}

/** Some cameras leave out the `urn:`. */
export function identityOf(value: unknown): string {
  const [, uuid] = /^(?:urn:)?(uuid:[\w:-]{1,160})$/i.exec(String(value)) ?? [];
  return uuid ? `urn:${uuid.toLowerCase()}` : '';
}

export const idFor = (value: string): string => createHash('sha256').update(value).digest('hex').slice(0, 24);
