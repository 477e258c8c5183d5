import { expect, test } from 'vitest';
import { sendCompositionToPlaylist } from '../../compositor/operations/send.ts';
import { sendPreviewToOutput } from '../../outputs/operations/send-preview.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { addCueToPlaylist } from '../../queue/operations/cues.ts';
import { addPlaylist } from '../../queue/operations/playlists.ts';
import { openQuickEdit } from '../../queue/operations/quick-edit.ts';
import { openWorkspace } from '../../shell/operations/workspace.ts';
import type { State } from '../../state.ts';
import { openTestShell } from '../../testing/shell.ts';
import { mediaPosition } from '../model/composition.ts';
import { programCue } from '../model/derived.ts';
import type { CompositeLayer } from '../model/layer.ts';
import type { CompositeLayerKind } from '../model/layer-kinds.ts';
import { layerOfKind } from '../model/new-layer.ts';
import { normalizeQuiz, startQuiz } from '../model/quiz.ts';
import { bumpScore, normalizeScoreboard } from '../model/scoreboard.ts';
import { defaultTimer } from '../model/timer.ts';
import { offerActiveCamera } from './cameras.ts';
import { updateLayerIn } from './edited-layer.ts';
import {
  applyScoreboardClockActionEverywhere,
  applyTimerActionEverywhere,
  setScoreboardCountdown,
  updateQuizEverywhere,
  updateScoreboardEverywhere,
} from './live-actions.ts';
import {
  addLiveLayerOfKind,
  removeLiveLayer,
  setLayerModeDuration,
  setLiveMode,
  swapLiveLayer,
  toggleLayerPlayback,
  updateLiveLayer,
} from './live-layers.ts';
import { takeSelected } from './take.ts';

const draftIds = ({ program }: State) => program.liveLayerDraftLayers.map(({ id }) => id);

test('a new layer lasts the loop, is selected and edited, and waits for TAKE', () => {
  const { shell } = openTestShell();
  shell.run(addLiveLayerOfKind, 'quiz');
  const { activity, compositor, program, queue, workspace } = shell.state;
  const added = program.liveLayerDraftLayers.at(-1);
  expect(added).toMatchObject({ id: compositor.selectedLayerId, start: 0, duration: 30, quiz: { index: 0 } });
  expect(queue.quickEditTarget).toEqual({ type: 'composition-layer', layerId: added?.id, timeline: false });
  expect(workspace.hiddenWindows).not.toContain('live-text');
  expect(program.liveLayerProgramLayers).toHaveLength(3);
  expect(activity.latest).toBe('Q&A added to layer preview');
});

test.each([0, -4, Number.NaN])('a loop of %d seconds lasts one, with its keyframes, and not on Program', (seconds) => {
  const { shell } = openTestShell();
  shell.run(updateLiveLayer, 'comp-title', { keyframes: [{ id: 'k', parameter: 'x', time: 15, value: 1 }] });
  shell.run(setLayerModeDuration, seconds);
  const { liveLayerDraftLayers, liveLayerProgramDuration } = shell.state.program;
  expect(liveLayerDraftLayers[2]).toMatchObject({ start: 0, duration: 1, keyframes: [{ time: 0.5 }] });
  expect(liveLayerProgramDuration).toBe(30);
});

test('layers change places within the stack only, and the selection never rests on a gap', () => {
  const { shell } = openTestShell();
  shell.run(swapLiveLayer, 'comp-bg', -1);
  shell.run(swapLiveLayer, 'gone', 1);
  shell.run(swapLiveLayer, 'comp-bg', 1);
  expect(draftIds(shell.state)).toEqual(['comp-feed', 'comp-bg', 'comp-title']);
  shell.run(removeLiveLayer, 'comp-title');
  expect(shell.state.compositor.selectedLayerId).toBe('comp-feed');
});

/** One layer in all six places, and in a playlist that is not in front. */
function layerEverywhere(kind: CompositeLayerKind) {
  const layer: CompositeLayer = { ...layerOfKind(kind, 'it'), timer: { ...defaultTimer(), startOnTake: false } };
  const layers = [layer];
  const { shell } = openTestShell((state) => ({
    ...state,
    compositor: { ...state.compositor, layers },
    program: { ...state.program, liveLayerDraftLayers: layers, liveLayerProgramLayers: layers },
  }));
  const composition = { name: 'Game', layers, duration: 30, loop: true };
  const cue = { title: 'Game', reference: '', content: '', type: 'media', composition } as const;
  shell.run(addCueToPlaylist, cue);
  shell.run(addPlaylist);
  shell.run(addCueToPlaylist, cue);
  shell.run(takeSelected);
  shell.run(sendPreviewToOutput, { id: 'output-aux', label: 'Aux', feed: 'program' });

  const placesWith = (isChanged: (copy: CompositeLayer) => unknown): string[] => {
    const { compositor, outputs, program, queue } = shell.state;
    const places = {
      preview: program.liveLayerDraftLayers,
      compositor: compositor.layers,
      playlist: queue.playlists[1]?.cues[0]?.composition?.layers,
      program: program.liveLayerProgramLayers,
      cue: program.liveCue.composition?.layers,
      output: outputs.channels[2]?.content?.cue.composition?.layers,
      'other playlist': queue.playlists[0]?.cues.at(-1)?.composition?.layers,
    };
    return Object.entries(places).flatMap(([place, copies]) => (copies?.some(isChanged) ? place : []));
  };
  return { shell, layer, placesWith };
}

const prepared = ['preview', 'compositor', 'playlist'];
const onAir = ['program', 'cue', 'output'];
const runs = ({ timer }: CompositeLayer) => timer?.startedAt === 1_000_000;

test('a question waits for TAKE; its countdown starts everywhere', () => {
  const { shell, placesWith } = layerEverywhere('quiz');
  shell.run(updateQuizEverywhere, 'it', (quiz) => ({ ...quiz, title: 'Kings' }));
  shell.run(updateQuizEverywhere, 'it', (quiz) => startQuiz(quiz, 7), true);
  expect(placesWith(({ quiz }) => quiz?.title === 'Kings')).toEqual(prepared);
  expect(placesWith(({ quiz }) => quiz?.startedAt === 7)).toEqual([...prepared, ...onAir]);
});

test.each([
  ['round', 'quiz', { quiz: normalizeQuiz({ items: [{ question: 'Who was Aaron’s brother?' }] }) }],
  ['game', 'scoreboard', { scoreboard: normalizeScoreboard({ home: { name: 'Lions' } }) }],
] as const)('while one %s is played, the next one waits as it was sent', (_, kind, next) => {
  const { shell, layer, placesWith } = layerEverywhere(kind);
  shell.run(updateLayerIn, { in: 'compositor' }, 'it', next);
  const { layers } = shell.state.compositor;
  shell.run(updateQuizEverywhere, 'it', (quiz) => startQuiz(quiz, 7), true);
  shell.run(updateScoreboardEverywhere, 'it', (board) => bumpScore(board, 'home', 1), true);
  shell.run(applyScoreboardClockActionEverywhere, layer, 'start');
  expect(shell.state.compositor.layers).toEqual(layers);
  expect(placesWith(runs)).toEqual(['preview', 'playlist', ...onAir]);
});

test('a score that is pressed beside an older copy of the game stands in the cue that is on air, too', () => {
  const { shell, placesWith } = layerEverywhere('scoreboard');
  const { id } = selectedCue(shell.state.queue);
  shell.run(updateLayerIn, { in: 'cue', cueId: id }, 'it', {
    scoreboard: normalizeScoreboard({ home: { name: 'Lions' } }),
  });
  shell.run(takeSelected);
  shell.run(openWorkspace, 'compositor', 'Compositor');
  shell.run(updateScoreboardEverywhere, 'it', (board) => bumpScore(board, 'home', 1), true);
  expect(placesWith(({ scoreboard }) => scoreboard?.home.score === 1)).toEqual([...prepared, ...onAir]);
});

test('a round that is played by the buttons of the next one leaves that as it was sent', () => {
  const { shell, placesWith } = layerEverywhere('quiz');
  const next = normalizeQuiz({ items: [{ question: 'Who was Aaron’s brother?' }] });
  shell.run(updateLayerIn, { in: 'compositor' }, 'it', { quiz: next });
  shell.run(sendCompositionToPlaylist);
  shell.run(openWorkspace, 'compositor', 'Compositor');
  shell.run(updateQuizEverywhere, 'it', (quiz) => startQuiz(quiz, 7), true);
  expect(placesWith(({ quiz }) => quiz?.startedAt === 7)).toEqual([...prepared, ...onAir]);
  expect(selectedCue(shell.state.queue).composition?.layers).toMatchObject([{ quiz: next }]);
});

test('a score that is pressed in the Compositor outlasts the TAKE of a name that was mended in Preview', () => {
  const { shell, placesWith } = layerEverywhere('scoreboard');
  const place = { in: 'cue', cueId: selectedCue(shell.state.queue).id } as const;
  shell.run(updateLayerIn, place, 'it', { scoreboard: normalizeScoreboard({ home: { name: 'Lions' } }) });
  shell.run(openWorkspace, 'compositor', 'Compositor');
  shell.run(updateScoreboardEverywhere, 'it', (board) => bumpScore(board, 'home', 1), true);
  shell.run(takeSelected);
  expect(placesWith(({ scoreboard }) => scoreboard?.home.score === 1)).toEqual([...prepared, ...onAir]);
});

test('a score and the game clock reach the audience; a new length waits, and leaves the game that was sent', () => {
  const { shell, layer, placesWith } = layerEverywhere('scoreboard');
  shell.run(updateScoreboardEverywhere, 'it', (board) => bumpScore(board, 'home', 1), true);
  shell.run(applyScoreboardClockActionEverywhere, layer, 'start');
  expect(placesWith(({ scoreboard }) => scoreboard?.home.score === 1)).toEqual([...prepared, ...onAir]);
  expect(placesWith(runs)).toEqual([...prepared, ...onAir]);
  shell.run(setScoreboardCountdown, { in: 'compositor' }, 'it', 15);
  expect(placesWith(({ timer }) => timer?.durationMs === 15_000)).toEqual(['compositor']);
  expect(placesWith(runs)).toEqual(['preview', 'playlist', ...onAir]);
});

test.each([
  ['playlist', 'playlist', 'live'],
  ['preview', 'layer', 'live'],
  ['compositor', 'layer', 'compositor'],
] as const)('a timer starts on air and in the copy in sight alone: %s', (place, mode, workspace) => {
  const { shell, layer, placesWith } = layerEverywhere('countdown');
  shell.run(setLiveMode, mode);
  shell.run(openQuickEdit, { type: 'composition-layer', layerId: 'it', timeline: true });
  shell.run(openWorkspace, workspace, workspace);
  shell.run(applyTimerActionEverywhere, layer, 'start');
  expect(placesWith(runs)).toEqual([place, ...onAir]);
});

test('a clock that starts in the earlier states of Undo too leaves each the length that it had', () => {
  const { shell, layer } = layerEverywhere('countdown');
  shell.run(setLiveMode, 'layer');
  const earlier = shell.state;
  const timer = { ...defaultTimer(), startOnTake: false, durationMs: 600_000 };
  shell.run(updateLiveLayer, 'it', { timer });
  const undone: State[] = [];
  shell.watchLasting((redo) => void undone.push(redo(earlier)));
  shell.run(applyTimerActionEverywhere, { ...layer, timer }, 'start');
  const prepared = { timer: { durationMs: 300_000, startedAt: 1_000_000 } };
  expect(undone).toMatchObject([{ program: { liveLayerDraftLayers: [prepared] } }]);
});

test('layers on air keep the camera and the moment that their TAKE found, whatever Preview is given', () => {
  const { shell, clock } = openTestShell();
  shell.run(setLiveMode, 'layer');
  shell.run(addLiveLayerOfKind, 'video-feed');
  shell.run(offerActiveCamera, [{ deviceId: 'pulpit', label: 'Pulpit' }]);
  shell.run(takeSelected);
  const onAir = () => programCue(shell.state).composition;
  expect(onAir()?.activeDeviceId).toBe('pulpit');
  shell.run((state) => ({ state: { ...state, compositor: { ...state.compositor, activeDeviceId: 'booth' } } }));
  shell.run(setLayerModeDuration, 10);
  expect(onAir()?.activeDeviceId).toBe('pulpit');

  const seconds = () => {
    const { transport, duration = 0 } = onAir() ?? {};
    return transport && mediaPosition(transport, clock.now, duration);
  };
  clock.now += 25_000;
  shell.run(toggleLayerPlayback);
  expect(seconds()).toBe(25);
  shell.run(takeSelected);
  expect([onAir()?.activeDeviceId, seconds()]).toEqual(['booth', 5]);
});
