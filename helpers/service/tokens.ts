import { createHash, randomBytes } from 'node:crypto';

/** A secret that a cookie or a link carries. The service keeps only its hash, so a copy of its data opens nothing. */
export const newToken = (): string => randomBytes(32).toString('hex');
export const hashToken = (token: string): string => createHash('sha256').update(token).digest('hex');
