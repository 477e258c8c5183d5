import type { Moment } from './operation.ts';

/** The real clock and real random identifiers. */
export function currentMoment(): Moment {
  const now = Date.now();
  return { now, newId: (prefix) => (prefix === undefined ? randomUuid() : `${prefix}-${now}-${randomHex(6)}`) };
}

/** A console that another computer opens over the local network has no `crypto.randomUUID`. */
function randomUuid(): string {
  const hex = randomHex(16);
  const variant = '89ab'[Number.parseInt(hex.charAt(16), 16) % 4];
  return [hex.slice(0, 8), hex.slice(8, 12), `4${hex.slice(13, 16)}`, variant + hex.slice(17, 20), hex.slice(20)].join(
    '-',
  );
}

function randomHex(bytes: number): string {
  return [...crypto.getRandomValues(new Uint8Array(bytes))].map((byte) => byte.toString(16).padStart(2, '0')).join('');
}
