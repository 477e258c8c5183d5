import { expect, test, vi } from 'vitest';
import { Refusal } from '../../../shared/refusal.ts';
import type { GlobalSnapshot } from '../model/global-snapshot.ts';
import { type SnapshotParticipant, SnapshotRegistry } from './snapshot-registry.ts';

const owner = 'ruth@church.test';

/** An area that holds one value, and writes down when its restore begins and ends. */
function area(name: string, diary: string[], more: Partial<SnapshotParticipant<string>> = {}) {
  const held = { value: `${name} as it was` };
  const participant: SnapshotParticipant<string> = {
    capture: () => held.value,
    validate(section) {
      if (typeof section !== 'string') throw new Error(`Invalid ${name}`);
    },
    async restore(section) {
      diary.push(`${name} begins`);
      await Promise.resolve();
      held.value = section;
      diary.push(`${name} ends`);
      return [`${name} restored`];
    },
    ...more,
  };
  return { held, participant };
}

function setup(more: Partial<SnapshotParticipant<string>> = {}) {
  const diary: string[] = [];
  const registry = new SnapshotRegistry(['workspace', 'sound']);
  const light = area('light', diary);
  const workspace = area('workspace', diary);
  const sound = area('sound', diary, { phase: 1, ...more });
  const guests = area('guests', diary, { phase: 1, optional: true });
  registry.register('light', light.participant);
  registry.register('workspace', workspace.participant);
  registry.register('sound', sound.participant);
  registry.register('guests', guests.participant);
  return { registry, diary, light, workspace, sound, guests };
}

const sectionsOf = (snapshot: GlobalSnapshot, change: Record<string, unknown>): GlobalSnapshot => ({
  ...snapshot,
  sections: { ...snapshot.sections, ...change },
});

test('recalls phase by phase, the workspace first, and tells what each had to say', async () => {
  const { registry, diary, light } = setup();
  const before = await registry.captureAsync(' Ruth@Church.test', ' Opening ');
  expect(before).toMatchObject({ version: 1, owner, name: 'Opening' });
  light.held.value = 'changed';

  const said = await registry.recall(before, 'RUTH@church.test ');
  expect(light.held.value).toBe('light as it was');
  expect(said).toEqual(['workspace restored', 'light restored', 'guests restored', 'sound restored']);
  expect(diary.slice(0, 2)).toEqual(['workspace begins', 'light begins']);
  expect(diary.indexOf('light ends')).toBeLessThan(diary.indexOf('guests begins'));
});

test.each<[string, (snapshot: GlobalSnapshot) => unknown, string]>([
  ['nothing', () => undefined, 'Invalid global snapshot or different account'],
  ['of another account', (s) => ({ ...s, owner: 'noah@church.test' }), 'Invalid global snapshot or different account'],
  ['without a name', (s) => ({ ...s, name: '  ' }), 'Invalid global snapshot or different account'],
  ['with a long name', (s) => ({ ...s, name: 'x'.repeat(121) }), 'Invalid global snapshot or different account'],
  ['of no day', (s) => ({ ...s, savedAt: 'Sunday' }), 'Invalid global snapshot or different account'],
  ['a section short', (s) => ({ ...s, sections: { workspace: '', light: '' } }), 'Snapshot is missing sound'],
  ['with a bad last section', (s) => sectionsOf(s, { guests: 7 }), 'Invalid guests'],
  ['with an unknown section', (s) => sectionsOf(s, { organ: '' }), 'organ workspace is unavailable; recall canceled'],
])('a snapshot %s changes nothing', async (_, spoil, refusal) => {
  const { registry, diary } = setup();
  const snapshot = spoil(await registry.captureAsync(owner, 'Opening'));
  await expect(registry.recall(snapshot, owner)).rejects.toThrow(refusal);
  expect(diary).toEqual([]);
});

test('a recall that breaks off half-way puts everything back', async () => {
  const { registry, light, workspace } = setup({ restore: vi.fn().mockRejectedValueOnce(new Error('No sound card')) });
  const before = await registry.captureAsync(owner, 'Before');
  const other = sectionsOf(before, { light: 'dark', workspace: 'empty' });

  await expect(registry.recall(other, owner, before)).rejects.toThrow('No sound card');
  expect([light.held.value, workspace.held.value]).toEqual(['light as it was', 'workspace as it was']);
});

test('what takes the project’s place is known until it is over, and so is a way back', async () => {
  const announced: unknown[] = [];
  const registry = new SnapshotRegistry([], undefined, (successor) => announced.push(successor));
  const { participant } = area('sound', [], {
    async restore(section) {
      announced.push(section);
      if (section === 'broken') throw new Error('No sound card');
    },
  });
  registry.register('sound', participant);
  const before = await registry.captureAsync(owner, 'Before');
  await registry.recall(sectionsOf(before, { sound: 'loud' }), owner);
  await registry.recall(sectionsOf(before, { sound: 'broken' }), owner, before, 'file').catch(() => {});
  expect(announced).toEqual([null, 'loud', null, 'file', 'broken', 'failed', 'sound as it was', null]);
});

test('a capture waits for the end of a recall', async () => {
  const { registry, light } = setup();
  const before = await registry.captureAsync(owner, 'Before');
  const recall = registry.recall(sectionsOf(before, { light: 'dark', sound: 'loud' }), owner);
  expect(light.held.value).toBe('light as it was');

  const during = registry.captureAsync(owner, 'During');
  await expect(registry.recall(before, owner)).rejects.toThrow('A snapshot is already being recalled');
  await recall;
  expect((await during).sections).toMatchObject({ light: 'dark', sound: 'loud' });
});

test('an area that is missing refuses the capture, and an old registration takes no newer one away', async () => {
  const { registry, diary } = setup();
  const first = area('sound', diary);
  const endFirst = registry.register('sound', first.participant);
  const endSecond = registry.register('sound', area('sound', diary).participant);
  endFirst();
  await expect(registry.captureAsync(owner, 'Opening')).resolves.toBeDefined();
  endSecond();
  await expect(registry.captureAsync(owner, 'Opening')).rejects.toThrow(
    'sound workspace is unavailable; complete snapshot canceled',
  );
});

test('what an area’s own check refuses is kept apart, and comes back once it can be read', async () => {
  let refusal = 'Invalid sound';
  const validate = () => {
    if (refusal) throw new Refusal(refusal);
  };
  const { registry, light, sound } = setup({ validate });
  const saved = await registry.captureAsync(owner, 'Opening');
  expect(saved.sections).toEqual({
    light: 'light as it was',
    workspace: 'workspace as it was',
    guests: 'guests as it was',
  });
  expect(saved.refused).toEqual({ sound: { refusal, section: 'sound as it was' } });

  [light.held.value, sound.held.value] = ['dark', 'loud'];
  expect(await registry.recall(saved, owner)).toContain('Without sound: Invalid sound');
  expect([light.held.value, sound.held.value]).toEqual(['light as it was', 'loud']);
  refusal = '';
  await registry.recall(saved, owner);
  expect(sound.held.value).toBe('sound as it was');
});

test('a setup that has no way back is saved without the area, and not left', async () => {
  const prepareCapture = () => Promise.reject(new Refusal('The plug-ins don’t answer'));
  const { registry } = setup({ prepareCapture });
  const saved = await registry.captureAsync(owner, 'Opening');
  expect(saved.refused).toEqual({ sound: { refusal: 'The plug-ins don’t answer' } });
  await expect(registry.captureWayBack(owner, 'Vespers')).rejects.toThrow('The plug-ins don’t answer');
});
