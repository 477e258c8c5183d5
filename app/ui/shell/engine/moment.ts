import type { Moment } from '../operation.ts';

/** The real clock and real random identifiers. */
export function currentMoment(): Moment {
  const now = Date.now();
  return {
    now,
    newId: (prefix) => (prefix === undefined ? randomUuid() : `${prefix}-${now}-${randomHex(6)}`),
  };
}

/** The browser's own is missing on other devices of the building, which open the console without a certificate. */
export function randomUuid(): string {
  return randomHex(16).replace(/^(.{8})(.{4}).(.{3}).(.{3})/, '$1-$2-4$3-8$4-');
}

function randomHex(bytes: number): string {
  return [...crypto.getRandomValues(new Uint8Array(bytes))].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}
