import { fileURLToPath } from 'node:url';
import type { FileWish } from '../../shared/host-dialogs.ts';
import { askPortal } from './desktop-portal.ts';
import { unwrap } from './session-bus.ts';

const CHOSEN = 0;

export type DialogPlace = {
  readonly folder: string;
  readonly name: string;
  /** The window that it belongs to, by its number on the X display. */
  readonly parent?: number;
};

/** Without a path: somebody cancelled. */
type Outcome = { readonly path?: string };

/** The desktop's own file dialog, through its portal. Nothing where there is none, or where it breaks down. */
export async function askFilePortal(
  wish: FileWish,
  place: DialogPlace,
  address?: string,
): Promise<Outcome | undefined> {
  const request = {
    interface: 'org.freedesktop.portal.FileChooser',
    member: wish.purpose === 'save' ? 'SaveFile' : 'OpenFile',
    signature: 'ssa{sv}',
    body: [place.parent ? `x11:${place.parent.toString(16)}` : '', wish.title],
    options: optionsOf(wish, place),
  };
  const response = await askPortal(request, address);
  return response && outcomeOf(response);
}

const optionsOf = ({ purpose, filter }: FileWish, { folder, name }: DialogPlace) => ({
  current_folder: ['ay', Buffer.from(`${folder}\0`)],
  ...(purpose === 'save' && { current_name: ['s', name] }),
  ...(purpose === 'folder' && { directory: ['b', true] }),
  ...(filter && { filters: ['a(sa(us))', [[filter.name, [[0, `*.${filter.extension}`]]]]] }),
});

function outcomeOf([code, results]: readonly unknown[]): Outcome | undefined {
  // Some portals tell a dialog that was closed as "ended in another way".
  if (code !== CHOSEN || !Array.isArray(results)) return {};
  const addresses = unwrap(new Map(results).get('uris'));
  const [address] = Array.isArray(addresses) ? addresses : [];
  return String(address).startsWith('file:///') ? { path: fileURLToPath(address) } : undefined;
}
