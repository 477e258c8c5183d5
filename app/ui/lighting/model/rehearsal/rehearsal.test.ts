import { expect, test } from 'vitest';
import { starterSong } from '../../../queue/model/starter.ts';
import { readPlaylists } from '../../../queue/model/stored-playlists.ts';
import { smallRig } from '../../testing/rig.ts';
import { rehearsalPreflight } from './preflight.ts';
import { RehearsalEngine } from './rehearsal-engine.ts';

const link = { version: 1, lightingSceneId: 'sermon', missingLighting: 'stop' };

test.each([
  ['no link', undefined, 'passed', true],
  ['a link', link, 'passed', true],
  ['a scene that is gone', { ...link, lightingSceneId: 'gone' }, 'blocked', true],
  ['one that may be', { ...link, lightingSceneId: 'gone', missingLighting: 'presentation-only' }, 'warning', true],
  ['a fade over a minute', { ...link, fadeMs: 60_001 }, 'blocked', false],
  ['an unknown member', { ...link, colour: 'red' }, 'blocked', false],
  ['no record', null, 'blocked', false],
])('a cue with %s loads, and the preflight judges it', (_, serviceCue, status, canSave) => {
  const stored = [{ id: 'sunday', name: 'Sunday', cues: [{ ...starterSong, serviceCue }] }];
  const [cue] = readPlaylists(JSON.parse(JSON.stringify(stored)))?.[0].cues ?? [];
  expect(cue && rehearsalPreflight(cue, smallRig(), [cue.id])).toMatchObject({
    checks: [{ status: 'passed' }, { status: 'passed' }, { status }, {}, {}],
    blocked: status === 'blocked',
    canSave,
  });
});

test('a fade is stopped halfway, and Undo goes back one GO', () => {
  const engine = new RehearsalEngine();
  const pulpit = () => engine.view.look.Pulpit?.intensity;
  engine.start('song', undefined, smallRig(), 0, 0, 0);
  expect(() => engine.start('song', link, smallRig(), 0, 1, 0)).toThrow('Cue or show changed; preview again');
  engine.start('psalm', { ...link, fadeMs: 2000 }, smallRig(), 1, 1, 500);
  engine.stop(1500);
  engine.advance(9000);
  expect([pulpit(), engine.view.status]).toEqual([0.5, 'stopped']);
  engine.undo(9000);
  engine.undo(9000);
  expect([pulpit(), engine.view.cueId]).toEqual([0, 'song']);
  expect(engine.log.map(({ outcome, elapsedMs }) => `${outcome} ${elapsedMs}`)).toEqual([
    'started 0',
    'complete 0',
    'started 0',
    'stopped 1000',
    'undone 0',
  ]);
});
