import { refuseUnless } from './refusal.ts';

/** Pages and Node both have it. */
declare const URL: {
  canParse(address: string): boolean;
  new (address: string): Readonly<Record<'protocol' | 'username' | 'password' | 'href', string>>;
};

export const LOADING_WEB_LINK = 'Loading web link…';

/** The address of a web link in the one form by which it is known. */
export function webSourceUrl(value: unknown): string {
  const address = typeof value === 'string' && value.length <= 4096 && URL.canParse(value) ? new URL(value) : undefined;
  refuseUnless(address !== undefined && address.href.length <= 4096, 'Enter a valid HTTPS link');
  const { protocol, username, password, href } = address;
  refuseUnless(protocol === 'https:' && !username && !password, 'Enter an HTTPS link without login credentials');
  return href;
}
