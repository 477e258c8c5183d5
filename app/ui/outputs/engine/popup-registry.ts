import type { OutputWindowLayout } from '../../../shared/bridge.ts';
import type { OutputPages } from './output-pages.ts';

/** How long a new window may take to load before it counts as gone. */
const LOADING_MS = 5000;

type Popup = { readonly address: string; readonly window: Window; readonly openedAt: number };

/** The address of an open output window, and whether it was made just now. No address: it was blocked. */
export type Opening = { readonly address?: string; readonly created: boolean };

export type PopupRegistry = ReturnType<typeof createPopupRegistry>;

/** One window for each output. It also knows those that were open before the console was loaded again. */
export function createPopupRegistry(pages: Pick<OutputPages, 'open' | 'ask'>) {
  const popups = new Map<string, Popup>();

  /** A window in a process of its own reads as closed from here; while it loads, nobody else tells of it. */
  const mayBeLoading = ({ window, openedAt }: Popup): boolean =>
    !window.closed || performance.now() - openedAt < LOADING_MS;

  async function openAddresses(): Promise<ReadonlyMap<string, string>> {
    const open = new Map(await pages.open());
    for (const [key, popup] of popups) {
      // Once a page has told of itself, its end is known from the page alone.
      if (open.has(key) && popup.window.closed) popups.delete(key);
      else if (!open.has(key) && mayBeLoading(popup)) open.set(key, popup.address);
    }
    return open;
  }

  const get = async (key: string): Promise<string | undefined> => (await openAddresses()).get(key);

  return {
    get,

    async open(key: string, address: string, create: (address: string) => Window | null): Promise<Opening> {
      const known = await get(key);
      if (known) return { address: known, created: false };
      popups.delete(key);
      const window = create(address);
      if (!window) return { created: false };
      popups.set(key, { address, window, openedAt: performance.now() });
      return { address, created: true };
    },

    async snapshot(): Promise<readonly OutputWindowLayout[]> {
      const open = [...(await openAddresses())];
      const standings = await Promise.all(open.map(([, address]) => pages.ask(address)));
      return open.flatMap(([key], index) => {
        const standing = standings[index];
        return standing ? [{ key, ...standing, displayId: 'browser', maximized: false }] : [];
      });
    },
  };
}
