/*
 * Shows an icon with a menu in the desktop's tray by offering two objects on the session bus.
 * `Tray.open` connects, offers both and only then registers with the watcher, because the desktop
 * may read them as soon as it knows the name. Clicks come back as method calls on these objects
 * and end in `activate` or in an entry's `choose`. Entries are known by their position, so the
 * menu's order must not change while the tray is open.
 */
import { SessionBus, unwrap } from './session-bus.ts';
import { trayIcon } from './tray-icon.ts';

export type TrayOptions = {
  readonly tooltip: string;
  /** The icon was clicked. */
  readonly activate: () => void;
  readonly menu: readonly { readonly label: string; readonly choose: () => void }[];
};

const WATCHER = 'org.kde.StatusNotifierWatcher';
const watcher = { destination: WATCHER, path: '/StatusNotifierWatcher' };
const MENU_PATH = '/MenuBar';

/** An icon with a menu in the desktop's tray: a status notifier item, and its menu over `com.canonical.dbusmenu`. */
export class Tray {
  readonly #options: TrayOptions;
  #bus: SessionBus | undefined;
  #isClosed = false;

  constructor(options: TrayOptions) {
    this.#options = options;
  }

  /** Never fails: many desktops have no tray. One that comes later, or starts anew, gets the icon then. */
  async open(address?: string): Promise<void> {
    const bus = await SessionBus.open(address);
    // `close` may have been called during the connecting, when it had no bus to end yet. The new
    // connection is then ended here.
    if (!bus || this.#isClosed) return bus?.close();
    this.#bus = bus;
    offerItem(bus, this.#options);
    offerMenu(bus, this.#options);
    const call = { ...watcher, interface: WATCHER, member: 'RegisterStatusNotifierItem' };
    const register = () => bus.call({ ...call, signature: 's', body: [bus.name] }).catch(() => {});
    // Watching comes before the first registration, or a watcher that starts between the two would
    // be missed.
    await bus.watchName(WATCHER, (isThere) => isThere && register()).catch(() => {});
    await register();
  }

  /** Whether somebody can see the icon: a panel of the desktop shows such items. */
  async isShown(): Promise<boolean> {
    const question = { ...watcher, interface: 'org.freedesktop.DBus.Properties', member: 'Get', signature: 'ss' };
    const answer = this.#bus?.call({ ...question, body: [WATCHER, 'IsStatusNotifierHostRegistered'] });
    // No bus, a failed call and an answer without a value all count as not shown.
    return unwrap(await answer?.catch(() => undefined)) === true;
  }

  close(): void {
    this.#isClosed = true;
    this.#bus?.close();
  }
}

function offerItem(bus: SessionBus, { tooltip, activate }: TrayOptions): void {
  const description = {
    name: 'org.kde.StatusNotifierItem',
    methods: { Activate: ['ii', ''], SecondaryActivate: ['ii', ''], ContextMenu: ['ii', ''], Scroll: ['is', ''] },
    properties: {
      Category: 's',
      Id: 's',
      Title: 's',
      Status: 's',
      IconName: 's',
      IconPixmap: 'a(iiay)',
      ToolTip: '(sa(iiay)ss)',
      ItemIsMenu: 'b',
      Menu: 'o',
    },
  } as const;
  const nothing = () => {};
  // The types must fit the description above: each picture is width, height and points, and the
  // one of 22 has 22 * 22 * 4 = 1936 bytes.
  bus.offer('/StatusNotifierItem', description, {
    Category: 'ApplicationStatus',
    Id: 'corvellan-halvane',
    Title: tooltip,
    Status: 'Active',
    IconName: '',
    IconPixmap: [22, 32, 64].map((size) => [size, size, trayIcon(size)]),
    ToolTip: ['', [], tooltip, ''],
    ItemIsMenu: false,
    Menu: MENU_PATH,
    Activate: activate,
    SecondaryActivate: nothing,
    ContextMenu: nothing,
    Scroll: nothing,
  });
}

/** The menu itself has the number 0, its entries count from 1. */
function offerMenu(bus: SessionBus, { menu }: TrayOptions): void {
  const description = {
    name: 'com.canonical.dbusmenu',
    methods: {
      GetLayout: ['iias', 'u(ia{sv}av)'],
      GetGroupProperties: ['aias', 'a(ia{sv})'],
      Event: ['isvu', ''],
      EventGroup: ['a(isvu)', 'ai'],
      AboutToShow: ['i', 'b'],
      AboutToShowGroup: ['ai', 'aiai'],
    },
    properties: { Version: 'u', TextDirection: 's', Status: 's', IconThemePath: 'as' },
  } as const;
  // Two entries get the ids 1 and 2, and id 2 leads back to `menu[1]`.
  const ids = menu.map((_, index) => index + 1);
  const propertiesOf = (id: number) =>
    id === 0 ? [['children-display', ['s', 'submenu']]] : [['label', ['s', menu[id - 1]?.label ?? '']]];
  // Only the menu itself has children, and none are given when the depth asked for is 0. Each
  // child goes with its signature, since the list is one of variants.
  const layoutOf = (id: number, depth: number): unknown[] => {
    const children = id === 0 && depth !== 0 ? ids : [];
    return [id, propertiesOf(id), children.map((child) => ['(ia{sv}av)', layoutOf(child, 0)])];
  };
  // Other events are ignored, as are ids without an entry: 0 looks up `menu[-1]`, which is
  // undefined.
  const hear = (id: number, event: string) => {
    if (event === 'clicked') menu[id - 1]?.choose();
  };
  bus.offer(MENU_PATH, description, {
    Version: 3,
    TextDirection: 'ltr',
    Status: 'normal',
    IconThemePath: [],
    // The leading 1 is the layout's revision, which stays the same because the layout does.
    GetLayout: (id: number, depth: number) => [1, layoutOf(id, depth)],
    // An empty list asks for all of them, the menu itself included.
    GetGroupProperties: (asked: number[]) => (asked.length ? asked : [0, ...ids]).map((id) => [id, propertiesOf(id)]),
    Event: hear,
    EventGroup(events: [number, string][]) {
      for (const [id, event] of events) hear(id, event);
      return [];
    },
    AboutToShow: () => false,
    AboutToShowGroup: () => [[], []],
  });
}
