import { fileURLToPath } from 'node:url';
import type { FileWish } from '../../shared/host-dialogs.ts';
import { SessionBus, unwrap } from './session-bus.ts';

const PORTAL = 'org.freedesktop.portal.Desktop';
const PORTAL_PATH = '/org/freedesktop/portal/desktop';
const TOKEN = 'corvellan';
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
  const bus = await SessionBus.open(address);
  if (!bus) return;
  return ask(bus, wish, place)
    .catch(() => undefined)
    .finally(() => bus.close());
}

function ask(bus: SessionBus, wish: FileWish, place: DialogPlace): Promise<Outcome | undefined> {
  // Known beforehand, so that no answer can come before somebody listens.
  const path = `${PORTAL_PATH}/request/${bus.name.slice(1).replaceAll('.', '_')}/${TOKEN}`;
  const response = { path, interface: 'org.freedesktop.portal.Request', member: 'Response' };
  const call = {
    destination: PORTAL,
    path: PORTAL_PATH,
    interface: 'org.freedesktop.portal.FileChooser',
    member: wish.purpose === 'save' ? 'SaveFile' : 'OpenFile',
    signature: 'ssa{sv}',
    body: [place.parent ? `x11:${place.parent.toString(16)}` : '', wish.title, optionsOf(wish, place)],
  };
  return new Promise((resolve, reject) => {
    void bus.ended.then(reject);
    Promise.all([
      bus.listen(response, (body) => resolve(outcomeOf(body))),
      bus.watchName(PORTAL, (isThere) => isThere || reject()),
    ])
      .then(() => bus.call(call))
      .catch(reject);
  });
}

function optionsOf({ purpose, filter }: FileWish, { folder, name }: DialogPlace): unknown[] {
  return Object.entries({
    handle_token: ['s', TOKEN],
    current_folder: ['ay', Buffer.from(`${folder}\0`)],
    ...(purpose === 'save' && { current_name: ['s', name] }),
    ...(purpose === 'folder' && { directory: ['b', true] }),
    ...(filter && { filters: ['a(sa(us))', [[filter.name, [[0, `*.${filter.extension}`]]]]] }),
  });
}

function outcomeOf([code, results]: readonly unknown[]): Outcome | undefined {
  // Some portals tell a dialog that was closed as "ended in another way".
  if (code !== CHOSEN || !Array.isArray(results)) return {};
  const addresses = unwrap(new Map(results).get('uris'));
  const [address] = Array.isArray(addresses) ? addresses : [];
  return String(address).startsWith('file:///') ? { path: fileURLToPath(address) } : undefined;
}
