/*
 * Tries the tray, the file dialog and the opening of links against a real message bus, started
 * before each test. The test itself plays the rest of the desktop: on a connection of its own it
 * offers a panel's or a portal's object under the well-known name, and records what it is asked. A
 * portal answers in two steps: the call returns the path of a request at once, and the outcome
 * follows as a signal from that path.
 */
import { type ChildProcess, execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { beforeEach, expect, test, vi } from 'vitest';
import { openSecretAddress } from '../../files/open-with-system.ts';
import { askFilePortal } from './file-portal.ts';
import { SessionBus, unwrap } from './session-bus.ts';
import { startBus } from './testing/start-bus.ts';
import { Tray } from './tray.ts';

let daemon: ChildProcess;
let address: string;
beforeEach(async () => {
  ({ daemon, address } = await startBus());
});

/** Speaks as another program does, through the bus's own tool. */
async function send(...words: string[]): Promise<string> {
  return (await promisify(execFile)('dbus-send', [`--bus=${address}`, ...words])).stdout;
}

/** A part of the desktop. */
async function openService(name: string, ...object: Parameters<SessionBus['offer']>): Promise<SessionBus> {
  const bus = await SessionBus.open(address);
  if (!bus) throw new Error('No bus');
  // Offered before the name is taken: whoever waits for the name may call as soon as it appears.
  bus.offer(...object);
  await bus.askDaemon('RequestName', 'su', name, 0);
  return bus;
}

/** Where whoever asks the desktop's portal listens for its response. */
const requestPath = (sender: string, options: readonly [string, unknown][]) =>
  `/org/freedesktop/portal/desktop/request/${sender.slice(1).replace('.', '_')}/${unwrap(new Map(options).get('handle_token'))}`;

/**
 * Message type 4 is a signal; the destination sends it to the one who asked.
 */
const responseTo = (sender: string, path: string, body: unknown[]) => ({
  ...{ path, interface: 'org.freedesktop.portal.Request', member: 'Response', signature: 'ua{sv}' },
  ...{ destination: sender, type: 4, body },
});

test('the icon joins a panel that comes later, which shows and works its menu', async () => {
  const [activate, quit] = [vi.fn(), vi.fn()];
  const menu = [
    { label: 'Open', choose: activate },
    { label: 'Quit', choose: quit },
  ];
  const tray = new Tray({ tooltip: 'Console', activate, menu });
  await tray.open(address);
  expect(await tray.isShown()).toBe(false);

  const name = 'org.kde.StatusNotifierWatcher';
  const register = vi.fn();
  await openService(
    name,
    '/StatusNotifierWatcher',
    { name, methods: { RegisterStatusNotifierItem: ['s', ''] }, properties: { IsStatusNotifierHostRegistered: 'b' } },
    { IsStatusNotifierHostRegistered: true, RegisterStatusNotifierItem: register },
  );
  await expect.poll(() => register).toHaveBeenCalled();
  expect(await tray.isShown()).toBe(true);

  // The tray registered with the bus name it can be reached under, which is where the panel's
  // calls go.
  const call = (...words: string[]) => send('--print-reply', `--dest=${register.mock.calls[0]?.[0]}`, ...words);
  const all = ['org.freedesktop.DBus.Properties.GetAll', 'string:org.kde.StatusNotifierItem'];
  expect(await call('/StatusNotifierItem', ...all)).toMatch(/IconPixmap.*int32 22.*ToolTip.*"Console".*"\/MenuBar"/s);
  const layout = await call('/MenuBar', 'com.canonical.dbusmenu.GetLayout', 'int32:0', 'int32:-1', 'array:string:');
  expect(layout).toMatch(/int32 1\b.*"label".*"Open".*int32 2\b.*"label".*"Quit"/s);
  // Only the click may choose entry 2, “Quit”: if hovering did so too, it would be counted twice
  // below.
  for (const event of ['hovered', 'clicked']) {
    await call('/MenuBar', 'com.canonical.dbusmenu.Event', 'int32:2', `string:${event}`, 'variant:int32:0', 'uint32:0');
  }
  // Entry 1 was never clicked, so the one `activate` counted below comes from the icon itself.
  await call('/StatusNotifierItem', 'org.kde.StatusNotifierItem.Activate', 'int32:0', 'int32:0');
  expect([activate.mock.calls.length, quit.mock.calls.length]).toEqual([1, 1]);

  daemon.kill('SIGKILL');
  await expect.poll(() => tray.isShown()).toBe(false);
});

// Opening has to resolve even where no bus can be reached; a rejection would fail the test here.
test.each(['', 'unix:path=/nowhere', 'unix:abstract=nowhere,guid=1'])('at “%s” there is no tray', async (nowhere) => {
  const tray = new Tray({ tooltip: '', activate() {}, menu: [] });
  await tray.open(nowhere);
  expect(await tray.isShown()).toBe(false);
});

const wish = { purpose: 'save', title: 'Save', filter: { name: 'Show', extension: 'show' } } as const;
const place = { folder: '/home/ada', name: 'Sunday.show' };

// An empty outcome means that somebody cancelled, `undefined` that the portal failed. A chosen
// path comes back decoded: `P%C3%A2ques%202.show` becomes `Pâques 2.show`.
test.each([
  ['chooses', [0, [['uris', ['as', ['file:///home/ada/P%C3%A2ques%202.show']]]]], { path: '/home/ada/Pâques 2.show' }],
  ['is cancelled', [1, []], {}],
  ['breaks down', undefined, undefined],
])('the desktop’s file dialog %s', async (_, response, outcome) => {
  const method = {
    name: 'org.freedesktop.portal.FileChooser',
    methods: { SaveFile: ['ssa{sv}', 'o'] },
    properties: {},
  } as const;
  let suggested: unknown;
  const portal = await openService('org.freedesktop.portal.Desktop', '/org/freedesktop/portal/desktop', method, {
    SaveFile(_parent: string, _title: string, given: [string, unknown][], { sender }: { sender: string }) {
      const options = new Map(given);
      suggested = unwrap(options.get('current_name'));
      // For a sender `:1.7` and the token `corvellan` this ends in `request/1_7/corvellan`; a
      // signal from another path would not be heard.
      const path = requestPath(sender, given);
      // Put off until the path has been returned. With no response prepared, the portal leaves the
      // bus instead, which has to end the wait.
      setImmediate(() => (response ? portal.call(responseTo(sender, path, response)).catch(() => {}) : portal.close()));
      return path;
    },
  });
  expect(await askFilePortal(wish, place, address)).toEqual(outcome);
  expect(suggested).toBe('Sunday.show');
});

test('a desktop without a file dialog says so', async () => {
  // The bus works, but nobody owns the portal's name, so the request must end rather than wait for
  // a response.
  expect(await askFilePortal(wish, place, address)).toBeUndefined();
});

test('an invitation is opened by the desktop’s portal, and stands on no command line', async () => {
  const method = {
    name: 'org.freedesktop.portal.OpenURI',
    methods: { OpenURI: ['ssa{sv}', 'o'] },
    properties: {},
  } as const;
  const asked: string[] = [];
  const portal = await openService('org.freedesktop.portal.Desktop', '/org/freedesktop/portal/desktop', method, {
    OpenURI(_parent: string, uri: string, given: [string, unknown][], { sender }: { sender: string }) {
      asked.push(uri);
      const path = requestPath(sender, given);
      // The first request gets code 0 and the next one 2, so only the first may count as opened.
      setImmediate(() => portal.call(responseTo(sender, path, [asked.length === 1 ? 0 : 2, []])).catch(() => {}));
      return path;
    },
  });
  const invitation = 'mailto:?body=https%3A%2F%2F192.168.1.20%3A19301%2Fguest%3Fjoin%3D1';
  expect(await openSecretAddress(invitation, address)).toBe(true);
  expect(await openSecretAddress(invitation, address)).toBe(false);
  expect(asked).toEqual([invitation, invitation]);
});
