import { describe, expect, test, vi } from 'vitest';
import { defaultConsoleWorkspace } from '../../../shared/lighting/console-workspace.ts';
import { parseLightingShow } from '../../../shared/lighting/parse-show.ts';
import { validateRemoteState } from '../../../shared/remote-state.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { snapshotRegistry } from '../../shell/engine/snapshot-registry.ts';
import { workspaceUndo } from '../../shell/engine/workspace-undo.ts';
import { changeCueList } from '../model/playback/cue-edits.ts';
import { changeFixture, changeScene } from '../model/show-edits.ts';
import { autoOutputKey, setupDraftKey } from '../model/storage-keys.ts';
import { openLightingConsole, SHOW_KEY, storeWith } from '../testing/console.ts';
import { smallRig } from '../testing/rig.ts';
import { lightingScope } from './lighting-scope.ts';
import { lightsAtStart } from './lights-at-start.ts';
import { importShow } from './patch-edits.ts';
import { deleteFader, saveNewScene } from './programmer-edits.ts';

const OWNER = 'ruth@church.test';
const soon = <T>(read: () => T) => expect.poll(read);

async function playing(storage = storeWith()) {
  const opened = openLightingConsole(storage);
  opened.desk.startEngine();
  opened.desk.sendPlayback({ type: 'scene', id: 'sermon' });
  await soon(opened.slots).toEqual([255, 0, 0, 0]);
  return opened;
}

/** The registry, with stand-ins for the areas that this console lacks. */
function snapshotsOf({ engines }: ReturnType<typeof openLightingConsole>) {
  const registry = engines.get(snapshotRegistry);
  for (const key of ['workspace', 'smart-lighting', 'screens', 'guests', 'audio-output']) {
    registry.register(key, { capture: () => ({}), validate: () => {}, restore: () => {} });
  }
  return registry;
}

describe('on stage', () => {
  test('names, favourites and a new scene change nothing in mid-fade', async () => {
    const { desk } = await playing();
    const fadeLeft = () => desk.engine.snapshot.get()?.playback.fadeRemaining;
    desk.sendPlayback({ type: 'scene', id: 'dawn' });
    desk.setWorkspace({ programmer: { Wash: { blue: 1 } } });
    desk.setGroupLevel('Front', 0.5);
    await soon(fadeLeft).toBeGreaterThan(0);

    desk.commitShow({ ...changeFixture(desk.show, 'Wash', { name: 'Back wash' }), name: 'Easter' });
    desk.saveLightingLibrary(changeScene(desk.show, 'dawn', { favorite: true }));
    saveNewScene(desk);
    desk.saveLightingLibrary(changeScene(desk.show, 'sermon', { fadeMs: 100 }));
    desk.setMaster(0.9);
    await soon(() => desk.engine.snapshot.get()?.masterTarget).toBe(0.9);

    expect(desk.engine.snapshot.get()).toMatchObject({
      activeScene: 'Dawn',
      groupMasters: { Front: 0.5 },
      look: { Wash: { blue: 1 } },
    });
    expect(fadeLeft()).toBeGreaterThan(0);
    desk.sendPlayback({ type: 'scene', id: desk.show.scenes[2]?.id ?? '' });
    await soon(() => desk.engine.snapshot.get()?.activeScene).toBe('New scene');
  });

  test('a new address takes the light along, and one that overlaps is refused', async () => {
    const { desk, slots } = await playing();
    desk.setWorkspace({ programmer: { Wash: { intensity: 1, blue: 1 } } });
    expect(desk.commitShow(changeFixture(desk.show, 'Pulpit', { address: 2 }))).toBe(false);
    expect(desk.status.get().text).toBe('Wash overlaps Pulpit at 1:2');
    await soon(slots).toEqual([255, 0, 0, 255]);

    desk.commitShow(changeFixture(desk.show, 'Pulpit', { address: 9 }));
    expect(desk.status.get().text).toBe('');
    await soon(() => desk.engine.snapshot.get()?.universes[1]?.slice(0, 9)).toEqual([0, 0, 0, 255, 0, 0, 0, 0, 255]);
  });

  test('an engine goes on with what the one before it played, and begins another show anew', async () => {
    const { desk, slots } = await playing();
    desk.stopEngine();
    desk.startEngine();
    await soon(slots).toEqual([255, 0, 0, 0]);
    desk.replaceShow({ ...desk.show, name: 'Another' });
    desk.startEngine();
    await soon(slots).toEqual([0, 0, 0, 0]);
  });

  test('the rest of the program knows while the lights are active', async () => {
    const { desk, shell, storage } = await playing();
    expect([shell.state.lighting.active, lightsAtStart.get()]).toEqual([true, true]);
    desk.chooseOutput(false);
    expect([shell.state.lighting.active, lightsAtStart.get()]).toEqual([false, false]);
    expect(storage.get(autoOutputKey(OWNER))).toBe('off');
  });
});

test('fifty steps can be undone', () => {
  const { desk } = openLightingConsole();
  for (let step = 1; step <= 60; step += 1) desk.commitShow({ ...desk.show, name: `Step ${step}` });
  for (let step = 0; step < 60; step += 1) desk.undoShow();
  expect(desk.show.name).toBe('Step 10');
  desk.redoShow();
  expect(desk.show.name).toBe('Step 11');
});

test('one pull is one step, and a recall leaves no step into the setup before', async () => {
  const opened = openLightingConsole();
  const { desk, engines } = opened;
  const { name } = desk.show;
  const letGo = engines.get(workspaceUndo).beginGesture();
  for (let step = 1; step <= 60; step += 1) desk.commitShow({ ...desk.show, name: `Step ${step}` });
  letGo();
  desk.commitShow({ ...desk.show, name: 'Easter' });
  desk.undoShow();
  expect(desk.show.name).toBe('Step 60');
  desk.undoShow();
  expect(desk.show.name).toBe(name);

  const registry = snapshotsOf(opened);
  const before = registry.capture(OWNER, 'Before');
  desk.commitShow({ ...desk.show, name: 'Pentecost' });
  await registry.recall(before, OWNER);
  desk.undoShow();
  expect(desk.show.name).toBe(name);
});

test('the room editor changes nothing but the room', () => {
  const { desk } = openLightingConsole();
  expect(desk.saveRoomLayout(changeFixture(desk.show, 'Wash', { name: 'Other' }))).toBe(false);
  expect(
    desk.saveRoomLayout({ ...desk.show, stageRoom: { width: 9, depth: 9, height: 4, stageDepth: 3, stageHeight: 0 } }),
  ).toBe(true);
});

describe('storage', () => {
  test('show and levels are back at the next start, with the engine stopped', async () => {
    const { desk, storage, close } = await playing();
    desk.commitShow({ ...desk.show, name: 'Easter' });
    for (const level of [0.1, 0.2, 0.3]) desk.setWorkspace({ programmer: { Wash: { red: level } } });
    close();
    expect(openLightingConsole(storage).desk.state.get()).toMatchObject({
      show: { name: 'Easter' },
      workspace: { programmer: { Wash: { red: 0.3 } } },
      engineEnabled: false,
    });
  });

  test('a full disk is told, and an unchanged show is written once there is room', async () => {
    const storage = storeWith();
    const written = vi.spyOn(storage, 'replace').mockRejectedValue(new Error('Disk full'));
    const { desk } = openLightingConsole(storage);
    desk.setMaster(0.5);
    await soon(desk.autosave.text.get).toBe('Autosave failed: Disk full');
    await desk.save();
    expect(desk.status.get().text).toBe('Autosave failed: Disk full');
    written.mockRestore();
    desk.setMaster(0.6);
    await soon(() => desk.status.get().text).toBe('Autosaved on this computer');
    await desk.save();
    expect(desk.status.get().text).toBe('Lighting workspace saved on this computer');
  });

  test('a damaged show is never written over, and is kept when the copy before it comes back', async () => {
    const opened = openLightingConsole(
      createMemoryStore({ [SHOW_KEY]: '{"version":', [`${SHOW_KEY}:previous`]: JSON.stringify(smallRig()) }),
    );
    const { desk, storage } = opened;
    desk.setMaster(0.5);
    await desk.save();
    expect(storage.get(SHOW_KEY)).toBe('{"version":');
    await expect(snapshotsOf(opened).captureWayBack(OWNER, 'Now')).rejects.toThrow('Lighting is not ready');

    await desk.recoverSavedCopy();
    expect(storage.get(`${SHOW_KEY}:corrupt`)).toBe('{"version":');
    desk.commitShow({ ...desk.show, name: 'Rescued' });
    await soon(() => parseLightingShow(String(storage.get(SHOW_KEY)))).toMatchObject({
      name: 'Rescued',
      fixtures: { length: 2 },
    });
  });

  test('a show that is imported while the saved one is damaged is saved, and the damaged one kept', async () => {
    const { desk, storage } = openLightingConsole(createMemoryStore({ [SHOW_KEY]: '{"version":' }));
    await importShow(desk, new Blob([JSON.stringify({ ...smallRig(), name: 'Rescued' })]));
    await soon(() => parseLightingShow(String(storage.get(SHOW_KEY))).name).toBe('Rescued');
    expect([storage.get(`${SHOW_KEY}:corrupt`), desk.state.get().recoveryNeeded]).toEqual(['{"version":', false]);
  });

  test.each([
    ['becomes that of an account without one', {}, 'Kept'],
    ['leaves the account’s own alone', { [SHOW_KEY]: JSON.stringify(smallRig()) }, 'Untitled lighting show'],
  ])('a show that only travelled with projects %s', (_, stored, name) => {
    const kept = { data: { show: { ...smallRig(), name: 'Kept' }, workspace: defaultConsoleWorkspace() } };
    const storage = createMemoryStore({ ...stored, [`corvellan-kept-section-v1:lighting:${OWNER}`]: kept });
    expect(openLightingConsole(storage).desk.show.name).toBe(name);
  });
});

describe('snapshots', () => {
  test('bring back look and position, also when the engine was off', async () => {
    const opened = await playing();
    const { desk, slots } = opened;
    const snapshots = snapshotsOf(opened);
    desk.seekTimeline('song', 30_000, true);
    desk.setMaster(0.2);
    await soon(slots).toEqual([51, 0, 0, 0]);
    const snapshot = snapshots.capture(OWNER, 'Verse');

    desk.chooseOutput(false);
    desk.commitShow({ ...desk.show, cueLists: [] });
    desk.setMaster(1);
    await snapshots.recall(snapshot, OWNER);
    await soon(slots).toEqual([51, 0, 0, 0]);
    expect(desk.engine.snapshot.get()?.timelineClock).toMatchObject({
      listId: 'song',
      elapsedMs: 30_000,
      paused: true,
    });
    expect(desk.state.get().outputWanted).toBe(true);
  });

  test('are taken after a dimmed group has lost its last light, and beside an unreadable draft', async () => {
    const opened = await playing();
    const { desk, storage } = opened;
    await storage.set(setupDraftKey(OWNER), '{"name');
    desk.setGroupLevel('Front', 0.5);
    desk.setWorkspace({ selected: ['Pulpit'] });
    deleteFader(desk, 'intensity');
    expect(desk.status.get().text).toMatch(/Undo restores it. Scenes that lose it: /);
    expect(snapshotsOf(opened).capture(OWNER, 'Now').sections.lighting).toMatchObject({
      setupDraft: {},
      data: { show: { fixtures: { length: 1 } } },
    });
  });
});

describe('a remote', () => {
  async function remote() {
    const opened = await playing();
    const services = { storage: opened.storage, fetch, bridge: undefined };
    return { ...opened, scope: lightingScope(opened.shell, services, opened.engines) };
  }

  test('sets a light’s channels and dims its group', async () => {
    const { scope, slots } = await remote();
    scope.execute({ type: 'light.group', id: 'group-0', value: 0.2, expected: 'Front' });
    await soon(slots).toEqual([51, 0, 0, 0]);
    scope.execute({ type: 'light.fixture.select', id: 'Wash' });
    scope.execute({ type: 'light.channel', id: 'green', value: 0.5, expected: 'Wash' });
    validateRemoteState({ lighting: scope.view() });
    expect(scope.view()).toMatchObject({
      enabled: true,
      program: 'Sermon',
      channels: [{}, {}, { value: 0.5, detail: 'DMX 3' }, {}],
    });
    scope.execute({ type: 'light.channel', id: 'intensity', value: 1, expected: 'Wash' });
    await soon(slots).toEqual([51, 0, 128, 0]);
  });

  test('starts a list that waits for GO, and leaves it waiting', async () => {
    const { scope, desk } = await remote();
    const [song] = desk.show.cueLists;
    const cues = song?.cues.map((cue) => ({ ...cue, followMs: null })) ?? [];
    desk.saveLightingLibrary(changeCueList(desk.show, 'song', { cues }));
    scope.execute({ type: 'light.timeline.play', id: 'song' });
    await soon(() => desk.engine.snapshot.get()?.activeScene).toContain('1: ');
    scope.execute({ type: 'light.timeline.seek', id: 'song', value: scope.view().items.at(-1)?.duration ?? 0 });
    await soon(() => desk.engine.snapshot.get()?.activeScene).toContain('2: ');
    expect(desk.show.cueLists[0]?.cues).toEqual(cues);
  });

  test('loops a running timeline without moving it', async () => {
    const { scope, desk } = await remote();
    scope.execute({ type: 'light.timeline.play', id: 'song' });
    await soon(() => scope.view().timeline).toBe('song');
    scope.execute({ type: 'light.timeline.pause', id: 'song' });
    await soon(() => scope.view().paused).toBe(true);
    scope.execute({ type: 'light.timeline.seek', id: 'song', value: 70_000 });
    await soon(() => scope.view().position).toBe(70_000);
    scope.execute({ type: 'light.timeline.loop', id: 'song', value: true });
    await soon(() => desk.engine.snapshot.get()?.timelineClock).toMatchObject({
      loop: true,
      elapsedMs: 70_000,
      paused: true,
    });
  });

  test('is refused what it hasn’t seen', async () => {
    const { scope, desk } = await remote();
    const refusals = [
      [{ type: 'light.channel', id: 'red', value: 1, expected: 'Wash' }, 'Remote fixture changed'],
      [{ type: 'light.channel', id: 'red', value: 1, expected: 'Pulpit' }, 'Fixture or channel changed'],
      [{ type: 'light.group', id: 'group-1', value: 0, expected: 'Front' }, 'Group changed'],
      [{ type: 'light.scene', id: 'gone' }, 'Scene is no longer available'],
      [{ type: 'light.timeline.seek', id: 'song', value: 0 }, 'start it before seeking'],
      [{ type: 'light.timeline.stop', id: 'song' }, 'refresh before stopping'],
    ] as const;
    for (const [command, message] of refusals) expect(() => scope.execute(command)).toThrow(message);
    desk.stopEngine();
    expect(() => scope.execute({ type: 'light.master', value: 0 })).toThrow('Enable lighting on the computer first');
  });
});
