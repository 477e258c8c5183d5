import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

/** A secret that a cookie or a link carries. The service keeps only its hash, so a copy of its data opens nothing. */
export const newToken = (): string => randomBytes(32).toString('hex');
export const hashToken = (token: string): string => createHash('sha256').update(token).digest('hex');

/** Takes as long for a near miss as for a wild guess. */
export const isToken = (token: string, hash: string): boolean =>
  timingSafeEqual(Buffer.from(hashToken(token)), Buffer.from(hash));
