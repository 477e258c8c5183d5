import { expect, test } from 'vitest';
import { LightingEngine } from '../../../../shared/lighting/lighting-engine.ts';
import type { LightingEngineSnapshot } from '../../../../shared/lighting/protocol.ts';
import { Signal } from '../../../shell/signal.ts';
import { changeCueList } from '../../model/playback/cue-edits.ts';
import { smallRig, threeCues } from '../../testing/rig.ts';
import { Playheads } from './playheads.ts';

/** The real engine, whose reports are delivered when the test says so. The song has played for ten seconds. */
function playing() {
  let now = 0;
  const heard = new Signal<LightingEngineSnapshot | undefined>(undefined);
  const reports: LightingEngineSnapshot[] = [];
  const engine = new LightingEngine({
    now: () => now,
    refused: (why) => expect.fail(why),
    report: ({ timelineClock: clock, ...report }) =>
      reports.push({ ...report, timelineClock: clock && { ...clock, sentAt: now } }),
  });
  const desk = {
    show: smallRig(),
    engine: { snapshot: heard },
    sendPlayback: (command: unknown) => engine.post(command),
    seekTimeline(listId: string, positionMs: number, paused?: boolean) {
      engine.post({ type: 'seek', listId, positionMs, paused });
      return true;
    },
  };
  const playheads = new Playheads(desk, () => now);
  const [song] = desk.show.cueLists;
  if (!song) throw new Error('The rig has no list');
  const wait = (ms: number) => {
    now += ms;
    engine.engineTick();
    playheads.animate();
    return reports.at(-1);
  };
  const hear = (report: LightingEngineSnapshot | undefined) => heard.set(report && { ...report });
  engine.post({ type: 'show', show: desk.show });
  playheads.play(song);
  wait(25);
  hear(wait(10_000));
  return { desk, playheads, song, wait, hear, shown: playheads.of(song.id).get };
}

test('it moves on between two reports, and a late one doesn’t pull it back', () => {
  const { desk, wait, hear, shown } = playing();
  const running = wait(400);
  expect(shown()).toBe(10_400);
  desk.sendPlayback({ type: 'pause' });
  hear(wait(400));
  wait(5000);
  hear(running);
  expect(shown()).toBe(10_800);
});

test('after a seek or a stop, reports from before it are passed over', () => {
  const { playheads, song, wait, hear, shown } = playing();
  const old = wait(400);
  playheads.seek(song, 70_000);
  hear(old);
  expect(shown()).toBe(70_000);
  hear(wait(200));
  const sought = wait(400);
  expect(shown()).toBe(70_400);

  playheads.stop(song);
  playheads.stop(song);
  hear(sought);
  wait(400);
  expect(shown()).toBe(0);
});

type Playing = ReturnType<typeof playing>;

test.each<[string, (stage: Playing) => void, (stage: Playing) => void, object]>([
  [
    'a click on a clip after Stop leaves the song standing there',
    ({ playheads, song }) => playheads.stop(song),
    ({ playheads, song }) => playheads.seek(song, 60_000),
    { listId: 'song', cueIndex: 1, paused: true },
  ],
  [
    'a seek after Play lets it run',
    ({ playheads, song, desk, wait, hear }) => {
      playheads.stop(song);
      hear(wait(1000));
      playheads.play(song);
      expect(desk.engine.snapshot.get()?.listId).toBe('');
    },
    ({ playheads, song }) => playheads.seek(song, 70_000),
    { listId: 'song', cueIndex: 1, paused: false },
  ],
  [
    'Play after Pause goes on',
    ({ desk }) => desk.sendPlayback({ type: 'pause' }),
    ({ playheads, song }) => playheads.play(song),
    { cueIndex: 0, paused: false, timelineClock: { elapsedMs: 10_400 } },
  ],
  [
    'Play after a scene begins anew',
    ({ desk }) => desk.sendPlayback({ type: 'scene', id: 'dawn' }),
    ({ playheads, song }) => playheads.play(song),
    { cueIndex: 0, paused: false, timelineClock: { elapsedMs: 200 } },
  ],
])('%s, though no report tells of the first press yet', (_, press, then, outcome) => {
  const stage = playing();
  press(stage);
  stage.wait(200);
  then(stage);
  stage.wait(25);
  expect(stage.wait(200)).toMatchObject(outcome);
});

test.each<[string, (stage: Playing) => void, number]>([
  ['a song begins anew after a scene', ({ desk }) => desk.sendPlayback({ type: 'scene', id: 'dawn' }), 0],
  [
    'a song whose cue is deleted on stage stays where it was',
    ({ desk, song }) => {
      desk.show = changeCueList(desk.show, song.id, { cues: song.cues.slice(1) });
      desk.sendPlayback({ type: 'edit', show: desk.show });
    },
    10_200,
  ],
])('%s', (_, press, position) => {
  const stage = playing();
  press(stage);
  stage.hear(stage.wait(200));
  expect(stage.shown()).toBe(position);
});

test('a report of the list as it was before an edit doesn’t move it', () => {
  const { desk, song, wait, hear, shown } = playing();
  const old = wait(400);
  desk.show = changeCueList(desk.show, song.id, { cues: song.cues.map((cue) => ({ ...cue, followMs: 100_000 })) });
  hear(old);
  expect(shown()).toBe(10_400);
});

test('Stop takes a list that waits for GO back to its start, whatever old reports still say', () => {
  const { desk, playheads, wait, hear } = playing();
  desk.show = threeCues();
  desk.sendPlayback({ type: 'show', show: desk.show });
  desk.sendPlayback({ type: 'cue', listId: 'service', operation: 'go' });
  const waiting = wait(200);
  hear(waiting);
  const [service] = desk.show.cueLists;
  if (!service) throw new Error('The rig has no list');
  expect(playheads.of('service').get()).toBe(10_000);
  playheads.stop(service);
  hear(waiting);
  hear(wait(200));
  expect(playheads.of('service').get()).toBe(0);
});

test('Play of a list that waits for GO brings its next cue, also while the one before has a follow time', () => {
  const { desk, playheads, wait, hear } = playing();
  desk.show = threeCues();
  desk.sendPlayback({ type: 'show', show: desk.show });
  const [service] = desk.show.cueLists;
  if (!service) throw new Error('The rig has no list');
  const played = service.cues.map(() => {
    playheads.play(service);
    const report = wait(400);
    hear(report);
    return report?.cueIndex;
  });
  expect(played).toEqual([0, 1, 2]);
});
