import { networkInterfaces } from 'node:os';
import { isPrivateIpv4, LONGEST_NAME } from '../../../app/shared/lighting/smart-lights.ts';
import { isTextWithin } from '../../../app/shared/lighting/values.ts';
import type { Loose } from '../../../app/shared/record.ts';
import { refuseUnless } from '../../../app/shared/refusal.ts';

/** Where lamps are looked for. */
export function privateInterfaces(): { readonly address: string; readonly broadcast: string }[] {
  return Object.values(networkInterfaces())
    .flatMap((addresses = []) => addresses)
    .filter(({ address, internal }) => !internal && isPrivateIpv4(address))
    .map(({ address, netmask }) => {
      const mask = netmask.split('.').map(Number);
      const parts = address.split('.').map((part, index) => Number(part) | (255 ^ (mask[index] ?? 255)));
      return { address, broadcast: parts.join('.') };
    });
}

export function checkedAddress(ip: unknown): string {
  refuseUnless(isPrivateIpv4(ip), 'Choose a private IPv4 address, such as 192.168.1.50.');
  return ip;
}

/** What the operator calls a lamp. */
export function checkedLabels({ name = '', group = '' }: Loose): { readonly name: string; readonly group: string } {
  refuseUnless(
    isTextWithin(name, LONGEST_NAME) && isTextWithin(group, LONGEST_NAME),
    'A name or a group has at most 160 characters.',
  );
  return { name, group };
}

/** What a device calls itself, fit to be shown. Empty when it has no name. */
export const ownName = (value: unknown): string =>
  typeof value === 'string'
    ? value
        .replaceAll(/\p{Cc}/gu, '')
        .trim()
        .slice(0, LONGEST_NAME)
    : '';
