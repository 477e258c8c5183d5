import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { SessionBus } from '../app/platform/bus/session-bus.ts';
import { desktopForTests } from './fixture.ts';

const desktop = await desktopForTests();

const helpers = () =>
  desktop.processes().filter(({ command }) => /runtime\/(service|encoder|lighting)\//.test(command));

test('the helpers answer the console, come back when killed, and outlive a host', async () => {
  const { console } = desktop;
  await console.reads('Encoder: Ready Lighting: Ready');
  const discovery = `fetch('/api/helpers/lighting').then((response) => response.json()).then(({ door: { address, key } }) =>
    fetch(address + '/discovery', { headers: { 'X-Corvellan-Discovery': '1', Authorization: 'Bearer ' + key } }))`;
  expect(await console.evaluate(`${discovery}.then((response) => response.json())`)).toHaveProperty('token');

  const status = () => console.evaluate('corvellanDesktop.status()');
  desktop.kill('encoder');
  await expect.poll(status).toMatchObject({ encoder: { state: 'Ready', restarts: 1 } });

  const before = helpers();
  desktop.kill('host');
  const held = { state: 'Ready', owned: true, restarts: 0 };
  await expect.poll(status).toEqual({ encoder: held, lighting: held, service: held });
  expect(helpers()).toEqual(before);
});

test('a device is asked for once, the camera apart from the microphone, and again after the reset', async () => {
  const { console } = desktop;
  // This computer may have neither: what counts is whether the browser lets the page look.
  const use = (what: string) =>
    console.evaluate(
      `navigator.mediaDevices.getUserMedia({ ${what}: true }).then(() => true, ({ name }) => name !== 'NotAllowedError')`,
    );
  const state = (name: string) =>
    console.evaluate(`navigator.permissions.query({ name: '${name}' }).then(({ state }) => state)`);
  const answer = async (using: Promise<unknown>, button: string) => {
    await console.reads('Allow Corvellan to use your camera or microphone?');
    await console.press(button);
    return using;
  };

  expect(await answer(use('audio'), 'Allow')).toBe(true);
  expect(await use('audio')).toBe(true);
  expect(await answer(use('video'), 'Cancel')).toBe(false);
  expect([await state('microphone'), await state('camera')]).toEqual(['granted', 'denied']);

  await desktop.menu('Corvellan', 'Reset saved device permissions');
  await expect.poll(() => readFileSync(join(desktop.data, 'permissions.json'), 'utf8')).toBe('{}');
  expect(await answer(use('audio'), 'Cancel')).toBe(false);
});

test('Edit works on the text of a field, and elsewhere asks the workspace first', async () => {
  const { console } = desktop;
  await console.evaluate(`{
    document.body.insertAdjacentHTML('afterbegin', '<input id="words" aria-label="Words"><button id="clip">Clip</button>');
    window.heard = [];
    const hear = (event) => event.key && (heard.push(event.key), event.preventDefault(), event.stopPropagation());
    for (const element of [words, clip]) element.onkeydown = hear;
  }`);
  const edit = async (entry: string, expression: string, expected: unknown) => {
    await desktop.menu('Edit', entry);
    await expect.poll(() => console.evaluate(expression)).toEqual(expected);
  };
  await console.fill('Words', 'Amen');
  await edit('Select All', '[words.selectionStart, words.selectionEnd]', [0, 4]);
  await edit('Cut', 'words.value', '');
  await edit('Paste', 'words.value', 'Amen');
  await edit('Undo', 'words.value', '');

  await console.press('Clip');
  await desktop.menu('Edit', 'Copy');
  await edit('Redo', 'heard', ['y']);
  expect(await console.evaluate('words.value')).toBe('');
  await console.evaluate('words.remove(), clip.remove()');
});

test('View zooms and fills the screen; the status panel comes back', async () => {
  const { console } = desktop;
  await desktop.menu('View', 'Zoom In');
  await expect.poll(() => console.evaluate('devicePixelRatio')).toBeGreaterThan(1);
  await desktop.pressKeys('ctrl+0');
  await expect.poll(() => console.evaluate('devicePixelRatio')).toBe(1);
  await desktop.pressKeys('F11');
  await expect.poll(() => console.evaluate('innerWidth')).toBe(1600);
  await desktop.menu('View', 'Toggle Full Screen');
  await expect.poll(() => console.evaluate('innerWidth')).toBeLessThan(1600);

  await console.press('Hide status');
  await desktop.menu('Corvellan', 'Show connection status');
  await console.reads('Encoder: Ready');
});

test('with a tray the console hides without a word, and its icon brings it back', async () => {
  const panel = await SessionBus.open(desktop.screens.env.DBUS_SESSION_BUS_ADDRESS);
  if (!panel) throw new Error('The desktop has no bus');
  onTestFinished(() => panel.close());
  const name = 'org.kde.StatusNotifierWatcher';
  const methods = { RegisterStatusNotifierItem: ['s', ''] } as const;
  const destination = await new Promise<string>((resolve) => {
    const watcher = { IsStatusNotifierHostRegistered: true, RegisterStatusNotifierItem: resolve };
    panel.offer(
      '/StatusNotifierWatcher',
      { name, methods, properties: { IsStatusNotifierHostRegistered: 'b' } },
      watcher,
    );
    void panel.askDaemon('RequestName', 'su', name, 0);
  });
  await desktop.closeConsole();
  await expect.poll(() => desktop.showsConsole()).toBe(false);
  const item = { destination, path: '/StatusNotifierItem', interface: 'org.kde.StatusNotifierItem' };
  await panel.call({ ...item, member: 'Activate', signature: 'ii', body: [0, 0] });
  await expect.poll(() => desktop.showsConsole()).toBe(true);
});

test('Quit asks, and ends everything that was started', async () => {
  const { console } = desktop;
  await desktop.menu('Corvellan', 'Quit Corvellan');
  await console.reads('Quit Corvellan Desktop?');
  await desktop.photograph('quit');
  await console.key('Enter');
  await expect.poll(() => console.words()).not.toContain('Quit Corvellan Desktop?');
  expect(helpers()).toHaveLength(3);

  await desktop.menu('Corvellan', 'Quit Corvellan');
  // The window can be gone before it has answered the click.
  await console.press('Quit').catch(() => {});
  expect(await desktop.ended()).toBe(0);
  await expect.poll(() => desktop.processes()).toEqual([]);
});

test('a start that fails says why in a box, and leaves nothing running', async () => {
  const certificates = join(desktop.data, 'tls');
  rmSync(certificates, { recursive: true });
  writeFileSync(certificates, '');
  const program = desktop.launch();
  await desktop.closeLastWord();
  await expect.poll(() => program.exitCode).toBe(1);
  expect(readFileSync(desktop.log, 'utf8')).toContain('Corvellan could not start. EEXIST');
  await expect.poll(() => desktop.processes()).toEqual([]);
});
