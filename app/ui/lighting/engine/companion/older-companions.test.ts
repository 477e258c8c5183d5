import { expect, test } from 'vitest';
import { defaultConsoleWorkspace } from '../../../../shared/lighting/console-workspace.ts';
import { seekTimelinePlayback } from '../../../../shared/lighting/cue-timeline.ts';
import { LightingEngine } from '../../../../shared/lighting/lighting-engine.ts';
import type { LightingEngineCommand } from '../../../../shared/lighting/protocol.ts';
import { deleteScene } from '../../model/show-edits.ts';
import { smallRig } from '../../testing/rig.ts';
import { forOlderCompanion, plainCommand } from './older-companions.ts';

const show = smallRig();
const workspace = { ...defaultConsoleWorkspace(), programmer: { Wash: { red: 1 } } };

test.each<[string, LightingEngineCommand, readonly number[]]>([
  ['keeps its scene through an edit', { type: 'edit', show: deleteScene(show, 'dawn') }, [255, 0]],
  ['seeks', { type: 'seek', listId: 'song', positionMs: 90_000, paused: true, takesHeld: true }, [0, 255]],
  ['empties the programmer for a scene', { type: 'scene', id: 'sermon', takesHeld: true }, [255, 0]],
])('an older companion %s', (_, command, slots) => {
  let time = 0;
  const engine = new LightingEngine({ now: () => time, refused: (why) => expect.fail(why) });
  const send = (...commands: readonly object[]) => {
    for (const one of commands) engine.post(one);
    time += 25;
    engine.engineTick();
  };
  send({ type: 'show', show }, { type: 'scene', id: 'sermon' });
  const commands = forOlderCompanion(command, { show, workspace }, engine.snapshot()?.playback);
  expect(commands.map(({ type }) => type)).not.toContain(command.type === 'scene' ? 'edit' : command.type);
  send(...commands);
  expect(engine.snapshot()?.universes[1]?.slice(0, 2)).toEqual(slots);
});

const song = { type: 'seek', listId: 'song', positionMs: 0 } as const;
const back = { type: 'cue', listId: 'song', operation: 'back' } as const;

test.each<[string, LightingEngineCommand, LightingEngineCommand | undefined, isAheadOfReport?: boolean]>([
  ['Play of a song that runs, as nothing', { ...song, type: 'play' }, undefined],
  ['Play right after Stop, whatever the report says', { ...song, type: 'play' }, { ...song, paused: false }, true],
  ['a seek of it', song, { ...song, paused: false }],
  ['Back, with its list', { ...back, goesOn: true }, back],
])('a companion that knows no presses is sent %s', (_, press, command, isAheadOfReport = false) => {
  const { playback } = seekTimelinePlayback(show, 'song', 1000, false);
  expect(plainCommand(press, show, playback, isAheadOfReport)).toEqual(command);
});
