const CONSOLE_ON = 'corvellan-console-on ';

/**
 * Tells this computer's outputs on which display the console stands, until the returned function is called. A lock can
 * be read while the console is busy, and ends with it.
 */
export function tellDesk(displayId: string): () => void {
  const leaving = new AbortController();
  const left = new Promise<void>((resolve) => leaving.signal.addEventListener('abort', () => resolve()));
  navigator.locks?.request(CONSOLE_ON + displayId, { mode: 'shared' }, () => left).catch(() => {});
  return () => leaving.abort();
}

/** Empty: nobody knows. */
export async function readDesk({ navigator }: Window): Promise<string> {
  const { held = [] } = (await navigator.locks?.query()) ?? {};
  const name = held.find((lock) => lock.name?.startsWith(CONSOLE_ON))?.name ?? '';
  return name.slice(CONSOLE_ON.length);
}
