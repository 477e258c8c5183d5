import type { Moment } from './operation.ts';

/** The real clock and real random identifiers. */
export function currentMoment(): Moment {
  const now = Date.now();
  return {
    now,
    newId: (prefix) => (prefix === undefined ? crypto.randomUUID() : `${prefix}-${now}-${randomHex()}`),
  };
}

function randomHex(): string {
  return [...crypto.getRandomValues(new Uint8Array(6))].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}
