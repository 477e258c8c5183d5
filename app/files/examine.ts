import type { Stats } from 'node:fs';
import { stat } from 'node:fs/promises';
import { join, parse } from 'node:path';

/**
 * A share on the network whose computer went off says nothing at all, and each question that hangs there keeps one of the
 * few hands that this program has for files. Whoever asks again waits for the same answer.
 */
export function askedOnce<T>(ask: (path: string) => Promise<T>): (path: string) => Promise<T> {
  const asked = new Map<string, Promise<T>>();
  return (path) => {
    const answer = asked.get(path) ?? ask(path).finally(() => asked.delete(path));
    asked.set(path, answer);
    return answer;
  };
}

/** Nothing where there is nothing. */
export const examine = askedOnce((path): Promise<Stats | undefined> => stat(path).catch(() => undefined));

/** “Sunday (2).mp4” where there is a “Sunday.mp4”: nothing takes the place of another. */
export async function freePlace(path: string): Promise<string> {
  const { dir, name, ext } = parse(path);
  for (let count = 1; ; count += 1) {
    const place = count === 1 ? path : join(dir, `${name} (${count})${ext}`);
    if (!(await examine(place))) return place;
  }
}
