import { setTimeout as wait } from 'node:timers/promises';

const LOOK_MS = 40;

/** Looks again and again until there is something, as a person waits for a screen to change. */
export async function until<T>(what: string, look: () => Promise<T | undefined | false>, longest = 60_000): Promise<T> {
  const latest = Date.now() + longest;
  for (;;) {
    const found = await look();
    if (found !== undefined && found !== false) return found;
    if (Date.now() > latest) throw new Error(`Waited ${longest / 1000} s in vain: ${what}`);
    await wait(LOOK_MS);
  }
}
