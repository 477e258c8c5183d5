import { expect, test } from 'vitest';
import { openStage } from '../testing/stage.ts';
import { lightingScope } from './lighting-scope.ts';

test('a Stop from afar ends what the sender has played or seen, and not what the operator has played since', () => {
  const { shell, desk, engines, pass } = openStage();
  const scope = lightingScope(shell, {} as never, engines);
  const stopped = () => {
    scope.execute({ type: 'light.timeline.stop' });
    pass(1000);
    return desk.engine.snapshot.get()?.activeScene;
  };
  const playSong = () => scope.execute({ type: 'light.timeline.play', id: 'song' });
  desk.startEngine();
  pass(1000);
  playSong();
  expect(stopped()).toBe('');
  playSong();
  scope.execute({ type: 'light.scene', id: 'red' });
  expect(stopped()).toBe('');
  playSong();
  pass(1000);
  desk.sendPlayback({ type: 'cue', listId: 'service', operation: 'go' });
  expect(stopped()).toBe('Service / 1: sermon');
  expect(stopped()).toBe('');
});

test('Play from afar begins a list anew that was stopped at its last cue, and never one that stands there', () => {
  const { shell, desk, engines, pass } = openStage();
  const scope = lightingScope(shell, {} as never, engines);
  const play = () => {
    scope.execute({ type: 'light.timeline.play', id: 'service' });
    pass(1000);
    return desk.engine.snapshot.get()?.activeScene;
  };
  desk.startEngine();
  pass(1000);
  const last = desk.show.cueLists.find(({ id }) => id === 'service')?.cues.length ?? 0;
  const first = play();
  desk.sendPlayback({ type: 'cue', listId: 'service', operation: 'jump', index: last - 1 });
  pass(1000);
  expect(play).toThrow('No next cue');
  scope.execute({ type: 'light.timeline.stop' });
  pass(1000);
  expect(play()).toBe(first);
});

test('a slider from afar moves what plays, and brings back nothing that a GO has just taken off the stage', () => {
  const { shell, desk, engines, pass } = openStage();
  const scope = lightingScope(shell, {} as never, engines);
  const slide = (id: string, value: number) => {
    scope.execute({ type: 'light.timeline.seek', id, value });
    pass(1000);
    return desk.engine.snapshot.get()?.activeScene;
  };
  desk.startEngine();
  pass(1000);
  scope.execute({ type: 'light.timeline.play', id: 'song' });
  expect(slide('song', 90_000)).toBe('Song / 2: red');
  desk.sendPlayback({ type: 'cue', listId: 'service', operation: 'go' });
  expect(slide('song', 0)).toBe('Service / 1: sermon');
  desk.sendPlayback({ type: 'scene', id: 'blue' });
  expect(slide('service', 60_000)).toBe('BLUE');
});
