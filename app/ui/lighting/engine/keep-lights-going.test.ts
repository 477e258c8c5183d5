import { expect, onTestFinished, test, vi } from 'vitest';
import { openCompanion, openReceiver } from '../../../../helpers/lighting-companion/testing/companion.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { startAll } from '../../shell/engine/start-all.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import { changeWorkspace, openPlace } from '../../shell/operations/workspace.ts';
import { openTestProduction } from '../../testing/production.ts';
import { savePairingSession } from '../model/pairing.ts';
import { consoleStorageKey, playedKey } from '../model/storage-keys.ts';
import { smallRig } from '../testing/rig.ts';
import { snapshotsOfLights } from '../testing/snapshots.ts';
import { keepLightsGoing } from './keep-lights-going.ts';
import { lightingConsole } from './lighting-console.ts';
import { registerLightingSection } from './lighting-section.ts';
import { tellOfDarkLights } from './tell-of-dark-lights.ts';

const OWNER = 'ruth@church.test';
const ADDRESS = 'http://127.0.0.1:7000';
const HIDDEN = ['The lights are off while Lighting Control is hidden'];
const startLights = startAll(registerLightingSection, keepLightsGoing, tellOfDarkLights);

/** Gives a page whose tab "Lighting Control" is hidden, and another one each time. The companion outlasts them. */
async function openPages() {
  const { ask, order, fallSilent } = await openCompanion();
  fallSilent();
  const { route, packets } = await openReceiver('sacn');
  await order('/routes', [route]);
  await order('/disconnect');
  vi.stubGlobal('fetch', async (url: string, { body, headers }: RequestInit) => {
    const client = new Headers(headers).get('X-Corvellan-Client') ?? '';
    const { code, text } = await ask(url.replace(ADDRESS, ''), body && JSON.parse(String(body)), { client });
    return new Response(text, { status: code });
  });
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', new EventTarget());
  /** A simulation that hasn't reported yet. Statuses are read without one. */
  class SilentWorker {
    constructor(url: URL) {
      if (url.href.includes('status')) throw new Error('No worker');
    }
    postMessage() {}
    terminate() {}
  }
  vi.stubGlobal('Worker', SilentWorker);
  onTestFinished(() => void vi.unstubAllGlobals());
  const storage = createMemoryStore({ [consoleStorageKey(OWNER)]: JSON.stringify(smallRig()) });
  await savePairingSession(storage, OWNER, { url: ADDRESS, token: 'a'.repeat(64) });

  const pulpit = () => expect.poll(() => packets.at(-1)?.readUInt8(126), { timeout: 5000 });
  function open() {
    const hidden = {
      name: 'lighting',
      start: (...[shell, services, engines]: Parameters<typeof startLights>) => {
        shell.run((state) => changeWorkspace(state, { hiddenTabs: ['lighting'] }));
        return startLights(shell, services, engines);
      },
    };
    const { shell, engines } = openTestProduction([hidden], { storage, fetch: async () => Response.json({}) });
    const told = () =>
      engines
        .get(troubles)
        .standing.get()
        .map(({ sentence }) => sentence);
    const desk = engines.get(lightingConsole);
    const isOn = () => expect.poll(desk.link.status.get, { timeout: 5000 }).toMatchObject({ armed: true });
    return { shell, engines, desk, told, isOn };
  }
  return { open, storage, pulpit };
}

test('behind a hidden tab the lights go on with the next page, and a recall brings them whenever it comes', async () => {
  const { open, storage, pulpit } = await openPages();
  const first = open();
  expect(first.told()).toEqual(HIDDEN);
  first.shell.run(openPlace, { workspace: 'lighting' }, 'Lighting Control');
  await first.isOn();
  first.desk.sendPlayback({ type: 'scene', id: 'sermon' });
  await pulpit().toBe(255);
  const sermon = await snapshotsOfLights(first.engines).captureAsync(OWNER, 'Sermon');
  window.dispatchEvent(new Event('pagehide'));

  const second = open();
  expect(second.told()).toEqual([]);
  await second.isOn();
  await pulpit().toBe(255);
  second.desk.sendPlayback({ type: 'release' });
  await pulpit().toBe(0);
  window.dispatchEvent(new Event('pagehide'));

  await storage.delete(playedKey(OWNER));
  const nextSunday = open();
  expect(nextSunday.told()).toEqual(HIDDEN);
  await snapshotsOfLights(nextSunday.engines).recall(sermon, OWNER);
  await nextSunday.isOn();
  expect(nextSunday.told()).toEqual([]);
  await pulpit().toBe(255);
});

test('why a press did nothing stands until one works', async () => {
  const { shell, desk, isOn } = (await openPages()).open();
  const word = () => expect.poll(() => desk.status.get().text, { timeout: 5000 });
  shell.run(openPlace, { workspace: 'lighting' }, 'Lighting Control');
  await isOn();
  for (const _ of ['once', 'and again at once']) {
    desk.sendPlayback({ type: 'cue', listId: 'song', operation: 'jump', index: 99 });
    await word().toBe('No next cue; select a cue to restart');
    desk.sendPlayback({ type: 'scene', id: 'sermon' });
    await word().toBe('');
  }
});
