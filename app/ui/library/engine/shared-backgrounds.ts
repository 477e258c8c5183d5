import type { SharedBackground } from '../../../shared/background-pack.ts';

const UNREADABLE = 'Shared backgrounds could not load. Refresh to try again.';

/** Reads the catalogue of this computer, and again when a pack has been added. Ends with the returned function. */
export function followSharedBackgrounds(
  fetch: typeof globalThis.fetch,
  hear: (catalog: readonly SharedBackground[]) => void,
  hearProblem?: (sentence: string) => void,
): () => void {
  let latest = new AbortController();
  async function load(): Promise<void> {
    latest.abort();
    latest = new AbortController();
    const { signal } = latest;
    try {
      const response = await fetch('/shared-backgrounds/catalog.json', { signal });
      const catalog: unknown = response.ok && (await response.json());
      if (Array.isArray(catalog)) hear(catalog);
      else hearProblem?.(UNREADABLE);
    } catch (problem) {
      if (!signal.aborted) hearProblem?.(problem instanceof Error ? problem.message : UNREADABLE);
    }
  }
  void load();
  window.addEventListener('corvellan-backgrounds-updated', load);
  return () => {
    latest.abort();
    window.removeEventListener('corvellan-backgrounds-updated', load);
  };
}
