import type { OutputWindowLayout, RestoreResult } from '../../../shared/bridge.ts';
import { isScreenKey } from '../../../shared/output-windows.ts';
import type { OutputPages } from './output-pages.ts';

/** `loading`: its page has not told of itself yet. */
type Popup = { readonly address: string; readonly window: Window; loading: boolean };

/** The address of an open output window, and whether it was made just now. No address: it was blocked. */
export type Opening = { readonly address?: string; readonly created: boolean };

export type PopupRegistry = ReturnType<typeof createPopupRegistry>;

/** One window for each output. It also knows those that were open before the console was loaded again. */
export function createPopupRegistry(pages: Pick<OutputPages, 'open' | 'opened' | 'ask'>) {
  const popups = new Map<string, Popup>();

  async function openAddresses(): Promise<ReadonlyMap<string, string>> {
    const open = new Map(await pages.open());
    // A window in a process of its own reads as closed from here: while it loads, nobody else tells of it.
    for (const [key, { address, window, loading }] of popups) {
      if (!open.has(key) && (loading || !window.closed)) open.set(key, address);
    }
    return open;
  }

  const get = async (key: string): Promise<string | undefined> => (await openAddresses()).get(key);

  return {
    get,

    async open(key: string, address: string, create: (address: string) => Window | null): Promise<Opening> {
      const known = await get(key);
      if (known) return { address: known, created: false };
      const window = create(address);
      if (!window) return { created: false };
      const popup: Popup = { address, window, loading: true };
      popups.set(key, popup);
      void pages.opened(address).then(() => {
        popup.loading = false;
      });
      return { address, created: true };
    },

    async snapshot(): Promise<readonly OutputWindowLayout[]> {
      const open = [...(await openAddresses())].filter(([key]) => !isScreenKey(key));
      const standings = await Promise.all(open.map(([, address]) => pages.ask(address)));
      return open.flatMap(([key], index) => {
        const standing = standings[index];
        return standing ? [{ key, ...standing, displayId: 'browser', maximized: false }] : [];
      });
    },

    /** The same as the host's: asks the open windows to go back to where they stood. */
    async restore(layouts: readonly OutputWindowLayout[]): Promise<RestoreResult> {
      const open = await openAddresses();
      const standings = await Promise.all(
        layouts.map(async ({ key, bounds, fullscreen }) => {
          const address = open.get(key);
          const standing = address && (await pages.ask(address, { bounds, fullscreen }));
          return { key, standing, refused: standing && standing.fullscreen !== fullscreen };
        }),
      );
      return {
        missing: standings.filter(({ standing }) => !standing).map(({ key }) => key),
        warnings: standings.some(({ refused }) => refused)
          ? ['Browser requires a click in the output to restore its placement or fullscreen']
          : [],
      };
    },
  };
}
