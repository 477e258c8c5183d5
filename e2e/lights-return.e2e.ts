import { randomInt } from 'node:crypto';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { consoleStorageKey } from '../app/ui/lighting/model/storage-keys.ts';
import { smallRig } from '../app/ui/lighting/testing/rig.ts';
import { operator } from './desktop.ts';
import type { Page } from './door.ts';
import { desktopForTests } from './fixture.ts';

const SACN_PORT = 5568;
const FIRST_SLOT = 126;

// The port is fixed, so each run takes a loopback address of its own.
const destination = `127.${randomInt(1, 255)}.${randomInt(1, 255)}.2`;
const node = createSocket('udp4').bind(SACN_PORT, destination);
await once(node, 'listening');
afterAll(() => void node.close());

/** The pulpit's dimmer in each frame since the last look. */
let heard: number[] = [];
node.on('message', (packet) => heard.push(packet.readUInt8(FIRST_SLOT)));
const pulpit = () => expect.poll(() => heard.at(-1));

async function nextFrames(): Promise<readonly number[]> {
  const from = heard.length;
  await expect.poll(() => heard.length).toBeGreaterThan(from + 40);
  return [...new Set(heard)];
}

/** Until then they are only held for it. */
async function hasLights(page: Page): Promise<void> {
  await page.open('Lighting Control');
  await page.reads('DMX OUTPUT ON');
}

const desktop = await desktopForTests({
  async prepare(desktop) {
    const route = { universe: 1, protocol: 'sacn', address: 1, interface: '127.0.0.1', destination, priority: 100 };
    mkdirSync(join(desktop.data, 'lighting'));
    writeFileSync(
      join(desktop.data, 'lighting', 'routes.json'),
      JSON.stringify({ routes: [route], sourceId: 'ab'.repeat(16) }),
    );
    await desktop.start();
    const saved = { ...smallRig(), workspace: { section: 'Programmer', programmer: { Pulpit: { intensity: 0.2 } } } };
    await desktop.keep({ [consoleStorageKey(operator.email)]: JSON.stringify(saved) });
    await desktop.createAccount();
  },
});

test('the lights come on without their tab being opened, and don’t blink while the host restarts', async () => {
  await pulpit().toBe(51);
  heard = [];
  const hosts = () => desktop.processes().filter(({ command }) => command.includes('build/main.js'));
  const before = hosts();
  desktop.kill('host');
  await expect.poll(() => hosts().length > 0 && JSON.stringify(hosts()) !== JSON.stringify(before)).toBe(true);
  await desktop.console.reads('Lighting: Ready');
  expect(await nextFrames()).toEqual([51]);
});

test('the lights don’t blink when another window takes the service over, and when it closes', async () => {
  const { console, floatingConsole } = desktop;
  heard = [];
  await console.press('Pop Out');
  await floatingConsole.press('Take control here');
  await floatingConsole.press('Move it here');
  await hasLights(floatingConsole);
  await floatingConsole.evaluate('void setTimeout(close)');
  await hasLights(console);
  expect(await nextFrames()).toEqual([51]);
});

test('a light that is added changes nothing on stage', async () => {
  const { console } = desktop;
  await console.open('Lighting Control');
  await console.press('Quick add channels');
  heard = [];
  await console.press('Add new light');
  await console.reads('1 light(s) added');
  expect(await nextFrames()).toEqual([51]);
});

test('quitting ends dark, and the next start brings the levels back', async () => {
  await desktop.quit();
  await pulpit().toBe(0);
  await desktop.start();
  await hasLights(desktop.console);
  await pulpit().toBe(51);
});

test('after a companion that died, the scene that it played comes back by itself', async () => {
  const { console } = desktop;
  await console.open('Lighting Control');
  await console.open('Programmer');
  await console.press('Sermon');
  await pulpit().toBe(255);
  // The console hears a little later than the light what plays.
  await expect.poll(() => console.words()).not.toContain('No active scene');
  await console.open('Live');
  desktop.kill('companion');
  // Frames of the dead one may still be on their way.
  const status = () => console.evaluate('corvellanDesktop.status()');
  await expect.poll(status).toMatchObject({ lighting: { state: 'Ready', restarts: 1 } });
  heard = [];
  await pulpit().toBe(255);
});

async function crash(): Promise<void> {
  const crashed = desktop.console.crashed();
  // Its answer tells that the browser listens: on a busy computer the page may be back before.
  await desktop.console.evaluate('0');
  desktop.kill('pages');
  await crashed;
}

test.each([
  ['is reloaded', () => desktop.console.reload()],
  ['crashes', crash],
])('the scene stays on stage while the console’s page %s', async (_, lose) => {
  heard = [];
  await lose();
  await hasLights(desktop.console);
  expect(await nextFrames()).toEqual([255]);
});

test('a page that loads anew goes on with the lights behind their hidden tab', async () => {
  const { console } = desktop;
  await console.open('Live');
  await console.press('Tabs');
  await console.press('Only this tab');
  heard = [];
  await console.reload();
  await console.press('Tabs');
  await console.reads('Lighting: active engine/output continues.');
  expect(await nextFrames()).toEqual([255]);
  await console.press('Show all tabs');
});

test('companion and page may be lost in one moment: the scene comes back', async () => {
  // The console has heard what plays, and noted it.
  await nextFrames();
  const crashed = desktop.console.crashed();
  await desktop.console.evaluate('0');
  desktop.kill('companion');
  desktop.kill('pages');
  await crashed;
  heard = [];
  await hasLights(desktop.console);
  expect(await nextFrames()).toEqual([255]);
});

test('Output Off outlasts a reload', async () => {
  const { console } = desktop;
  await console.open('Lighting Control');
  await console.flip('Lighting engine / Output On when ready');
  await console.reads('DMX OUTPUT OFF');
  await pulpit().toBe(0);
  heard = [];
  await console.reload();
  await console.open('Lighting Control');
  await console.reads('Local companion paired / output disarmed');
  await console.reads('DMX OUTPUT OFF DISABLED');
  expect(heard.filter(Boolean)).toEqual([]);
});
