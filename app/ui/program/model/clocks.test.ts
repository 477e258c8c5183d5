import { expect, test } from 'vitest';
import { compositionLength, mediaPosition, transportState } from './composition.ts';
import { applyQuizAction, normalizeQuiz, type QuizState, quizStatusAt, selectQuizItem } from './quiz.ts';
import { bumpScore, normalizeScoreboard } from './scoreboard.ts';
import { applyTimerAction, defaultTimer, type TimerState, timerElapsedMs } from './timer.ts';
import { formatTimerClock, timerDisplay } from './timer-display.ts';

const HOUR = 3_600_000;

test.each<[string, Partial<TimerState>, number, string]>([
  ['a countdown counts the second that has begun', { durationMs: 90_000, elapsedMs: 400 }, 0, '01:30'],
  ['its last second', { durationMs: 90_000, elapsedMs: 89_600 }, 0, '00:01'],
  ['a stopwatch counts full seconds', { mode: 'stopwatch', elapsedMs: 59_900 }, 0, '00:59'],
  ['hours show when there are any', { durationMs: 2 * HOUR }, 0, '02:00:00'],
  ['hours show when asked for', { format: 'hours' }, 0, '00:05:00'],
  ['zero stays', { durationMs: 1000, startedAt: 0 }, 8000, '00:00'],
  ['a message at zero', { durationMs: 1000, startedAt: 0, finish: 'message' }, 8000, 'Starting now'],
  ['overtime', { durationMs: 1000, startedAt: 0, finish: 'overtime' }, 8000, '+00:07'],
  ['a target that lies ahead', { mode: 'target', targetAt: 10_000 }, 4000, '00:06'],
])('%s', (_, timer, now, text) => expect(timerDisplay({ ...defaultTimer(), ...timer }, now).text).toBe(text));

test('a countdown warns, shows what is left, and can leave the picture', () => {
  const timer: TimerState = { ...defaultTimer(), durationMs: 60_000, startedAt: 0, finish: 'hide' };
  expect(timerDisplay(timer, 15_000)).toMatchObject({ warning: false, progress: 0.75, visible: true });
  expect(timerDisplay(timer, 45_000)).toMatchObject({ warning: true, progress: 0.25, visible: true });
  expect(timerDisplay(timer, 60_000)).toMatchObject({ expired: true, progress: 0, visible: false });
  expect(timerDisplay({ ...timer, mode: 'target', targetAt: 90_000 }, 0).progress).toBeNull();
});

test('clocks have at least two digits a part', () => {
  expect([59_999, -5, 100 * HOUR].map((ms) => formatTimerClock(ms))).toEqual(['00:59', '00:00', '100:00:00']);
});

test('a paused clock goes on from where it stood, and no TAKE starts it again', () => {
  const running = { ...defaultTimer(), elapsedMs: 1000, startedAt: 10_000 };
  const paused = applyTimerAction(running, 'pause', 12_500);
  expect(paused).toMatchObject({ elapsedMs: 3500, startedAt: null, startOnTake: false });
  expect(timerElapsedMs(applyTimerAction(paused, 'start', 20_000), 21_000)).toBe(4500);
  expect(applyTimerAction(running, 'start', 11_000)).toBe(running);
  expect(applyTimerAction(running, 'reset', 11_000)).toMatchObject({ elapsedMs: 0, startOnTake: true });
  expect(() => applyTimerAction(running, 'start', -1)).toThrow('Invalid timer clock');
  expect(() => applyTimerAction({ ...running, message: 'x'.repeat(161) }, 'start', 0)).toThrow('Invalid timer layer');
});

test('a question counts down, shows its answer, and waits after a step', () => {
  const items = [15, 20, 25].map((seconds, index) => ({ id: `${index}`, question: 'Who?', answer: 'He', seconds }));
  const quiz: QuizState = { ...normalizeQuiz({ items }), startedAt: 0 };
  expect(quizStatusAt(quiz, 10_999)).toMatchObject({
    remaining: 4001,
    seconds: 5,
    running: true,
    answerVisible: false,
  });
  expect(quizStatusAt(quiz, 15_000)).toMatchObject({ expired: true, running: false, answerVisible: true });
  expect(quizStatusAt({ ...quiz, reveal: 'hide' }, 15_000).answerVisible).toBe(false);
  expect(quizStatusAt(applyQuizAction(quiz, 'reveal', 1000), 1000).answerVisible).toBe(true);

  expect(applyQuizAction(quiz, 'pause', 99_000)).toMatchObject({ elapsedMs: 15_000, startedAt: null });
  const over = applyQuizAction(quiz, 'pause', 99_000);
  expect(applyQuizAction(over, 'start', 100_000)).toEqual(over);
  expect(applyQuizAction(applyQuizAction(over, 'reset', 0), 'start', 5)).toMatchObject({ elapsedMs: 0, startedAt: 5 });
  expect(selectQuizItem(quiz, 99)).toMatchObject({ index: 2, startedAt: null });
  expect(applyQuizAction(quiz, 'previous', 0).index).toBe(0);
});

test('a scoreboard from anywhere can be shown', () => {
  const team = { name: 'x'.repeat(60), score: 12.6, color: 'red', logo: 'data:image/png;base64,' };
  const board = normalizeScoreboard({
    home: team,
    away: { score: 12_000, logo: '/api/user-assets/a' },
    style: 'round',
  });
  expect(board.home).toEqual({ name: 'x'.repeat(50), score: 13, color: '#2563eb', logo: '' });
  expect(board.away).toMatchObject({ name: 'Group B', score: 9999, logo: '/api/user-assets/a' });
  expect(board.style).toBe('broadcast');
  expect(bumpScore(bumpScore(board, 'away', 1), 'home', -1)).toMatchObject({
    home: { score: 12 },
    away: { score: 9999 },
  });
});

test('every window reads the same moment from a transport', () => {
  const playing = { playing: true, position: 10, startedAt: 1000 };
  expect(mediaPosition(playing, 26_000, 30)).toBe(5);
  expect(mediaPosition(playing, 26_000, 30, false)).toBe(30);
  const paused = transportState(playing, false, 26_000, 30);
  expect(mediaPosition(paused, 90_000, 30)).toBe(5);
  expect(transportState(paused, true, 90_000, 30, true)).toEqual({ playing: true, position: 0, startedAt: 90_000 });
  expect([0, Number.NaN, 0.2, 40].map((duration) => compositionLength({ duration }))).toEqual([30, 30, 1, 40]);
});
