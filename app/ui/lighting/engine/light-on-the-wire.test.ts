import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import { runInside } from '../../../../e2e/peers/inside.ts';
import { needs } from '../../../../e2e/peers/needs.ts';
import { openVenueNetwork } from '../../../../e2e/peers/network.ts';
import { Olad } from '../../../../e2e/peers/olad.ts';
import type { BoothCalls } from '../../../../helpers/lighting-companion/testing/booth-program.ts';
import { asRecord } from '../../../shared/record.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { startAll } from '../../shell/engine/start-all.ts';
import { openTestProduction } from '../../testing/production.ts';
import { consoleStorageKey } from '../model/storage-keys.ts';
import { everyEdit, fullShow, slotsOfEdit } from '../testing/every-edit.ts';
import { snapshotsOfLights } from '../testing/snapshots.ts';
import { keepLightsGoing } from './keep-lights-going.ts';
import { type LightingConsole, lightingConsole } from './lighting-console.ts';
import { registerLightingSection } from './lighting-section.ts';

/** Some frames. */
const TICKS_MS = 50;
/** The song's. */
const FADE_PER_MS = 255 / 20_000;
const OWNER = 'ruth@church.test';
const ADDRESS = 'http://127.0.0.1:7000';
/** The effect moves these by itself. */
const WAVING = [5, 6];
/** Pulpit, the red Wash, and what is set by hand: Choir and Hazer. */
const standing = Array.from({ length: 512 }, (_, at) => ({ 0: 255, 1: 255, 6: 77, 10: 153 })[at] ?? 0);

test('a node hears not one frame change through all edits of a playing show, but by what they are about', async (context) => {
  needs(context, 'root', 'a network namespace');
  const network = await openVenueNetwork();
  onTestFinished(network.close);
  const olad = await Olad.open(network.stage);
  onTestFinished(() => olad.close());
  await olad.listen('sacn', 1);
  const booth = await runInside<BoothCalls>(
    network.booth,
    new URL('../../../../helpers/lighting-companion/testing/booth-program.ts', import.meta.url),
  );
  onTestFinished(() => booth.peer.close());
  await booth.call('newConsole');
  const ends = { interface: network.booth.address, destination: network.stage.address };
  await booth.call('ask', '/routes', [{ universe: 1, protocol: 'sacn', address: 1, priority: 100, ...ends }]);

  /** The companion has no port that this process could reach. */
  const reachBooth = async (url: string, { body }: { readonly body?: string } = {}) => {
    const path = url.replace(ADDRESS, '');
    if (path === '/discovery') return Response.json({ version: 1, url: ADDRESS, token: 'a'.repeat(64) });
    const { code, text } = await booth.call('ask', path, body === undefined ? undefined : JSON.parse(body));
    return new Response(text, { status: code });
  };
  vi.stubGlobal('fetch', reachBooth);
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('document', new EventTarget());
  onTestFinished(() => void vi.unstubAllGlobals());
  const storage = createMemoryStore({ [consoleStorageKey(OWNER)]: JSON.stringify(fullShow()) });
  const { engines } = openTestProduction(
    [{ name: 'lighting', start: startAll(registerLightingSection, keepLightsGoing) }],
    { storage },
  );
  const desk = engines.get(lightingConsole);
  await desk.link.pair({ url: ADDRESS, token: 'a'.repeat(64) });
  await expect.poll(() => desk.link.status.get()?.armed).toBe(true);

  const settle = async () => {
    const { client } = desk.link.state.get();
    while (client?.commandsPending) await wait(10);
    await wait(TICKS_MS);
  };
  /** The frames that the node hears while each of these edits is made, undone and made again. */
  async function heardThrough(edits: readonly ((one: LightingConsole) => unknown)[]) {
    await settle();
    const from = olad.frames(1).length;
    for (const edit of edits) {
      const steps = () => desk.state.get().undoStack.length;
      const before = steps();
      edit(desk);
      expect(steps()).toBeGreaterThan(before);
      await settle();
      while (steps() > before) desk.undoShow();
      await settle();
    }
    return olad.frames(1).slice(from);
  }
  const without = (frame: readonly number[], ...slots: readonly number[]) =>
    frame.map((level, at) => (slots.includes(at + 1) ? 0 : level));
  /** What comes on the wire may be heard much later. */
  const heardStanding = () => expect.poll(() => without(olad.last(1) ?? [], ...WAVING)).toEqual(standing);
  const looks = (frames: readonly (readonly number[])[], ...slots: readonly number[]) =>
    new Set(frames.map((frame) => without(frame, ...WAVING, ...slots).join(' '))).size;

  const go = { type: 'cue', listId: 'service', operation: 'go' } as const;
  desk.sendPlayback(go);
  desk.sendPlayback(go);
  desk.sendPlayback({ type: 'effect', id: 'wave', active: true });
  desk.setWorkspace({ programmer: { Choir: { intensity: 0.3 }, Hazer: { channel2: 0.6 } } });
  await heardStanding();

  const edits = Object.entries(everyEdit);
  const quiet = edits.filter(([name]) => !slotsOfEdit[name]).map(([, edit]) => edit);
  const heard = await heardThrough(quiet);
  expect(heard.length).toBeGreaterThan(100);
  expect(looks(heard)).toBe(1);
  for (const [name, edit] of edits) {
    const slots = slotsOfEdit[name];
    if (!slots) continue;
    await heardStanding();
    expect(looks(await heardThrough([edit]), ...slots), name).toBe(1);
  }

  // A setup that is saved in the moment of an edit, before the companion tells of it.
  const snapshots = snapshotsOfLights(engines);
  everyEdit['a palette on the red scene']?.(desk);
  await expect.poll(() => desk.engine.lastPlayed?.playback.target.Wash?.blue).toBe(1);
  desk.undoShow();
  const setup = await snapshots.captureAsync(OWNER, 'Now');
  await heardStanding();

  // As if the companion had been away: no engine ran then.
  const lighting = { ...asRecord(setup.sections.lighting), enabled: false };
  const from = olad.frames(1).length;
  await snapshots.recall({ ...setup, sections: { ...setup.sections, lighting } }, OWNER);
  await settle();
  await wait(1500);
  expect(looks(olad.frames(1).slice(from))).toBe(1);

  const begun = olad.frames(1).length;
  desk.seekTimeline('song', 0, false);
  await heardThrough(quiet);
  const fading = olad
    .frames(1)
    .slice(begun)
    .map((frame) => without(frame, ...WAVING));
  const pauses = olad.pauses(1).slice(begun);
  expect(looks(fading)).toBeGreaterThan(20);
  // A busy computer leaves frames out, and the next one is as far as it would have been.
  for (const [at, frame] of fading.slice(1).entries()) {
    const step = Math.max(...frame.map((level, slot) => Math.abs(level - (fading[at]?.[slot] ?? 0))));
    const passed = (pauses[at] ?? 0) + (pauses[at - 1] ?? 0);
    expect(step, `frame ${at}`).toBeLessThan(4 + passed * FADE_PER_MS);
  }
}, 240_000);
