/*
 * Runs a round of questions as plain values: each change returns a state, and the time comes in as
 * `now`. Functions that take an unknown value pass it through `normalizeQuiz` first, and the rest
 * relies on its promise of at least one item and an index within the list. Time used before a
 * pause is kept in `elapsedMs`, and `startedAt` is set only while a countdown has been started.
 * Nothing is written when time runs out: `quizStatusAt` works that out anew at each call.
 */
import { clamp } from '../../../shared/clamp.ts';
import { asRecord } from '../../../shared/record.ts';
import { timerElapsedMs } from './timer.ts';

export type QuizItem = {
  readonly id: string;
  readonly question: string;
  readonly answer: string;
  /** Time to answer. */
  readonly seconds: number;
};

/** A round of questions. Like a clock, it holds the time at which the current countdown began. */
export type QuizState = {
  readonly title: string;
  readonly items: readonly QuizItem[];
  readonly index: number;
  readonly elapsedMs: number;
  readonly startedAt: number | null;
  /** `auto`: the answer shows when the time is up, if `autoReveal` is on. */
  readonly reveal: 'auto' | 'show' | 'hide';
  readonly autoReveal: boolean;
  readonly startOnTake: boolean;
  readonly accent: string;
};

const LONGEST_SECONDS = 3_599_999;

const firstQuestion: QuizItem = {
  id: 'question-1',
  question: 'Enter your first question',
  answer: 'Enter the answer',
  seconds: 15,
};

const asText = (value: unknown, longest: number, otherwise: string): string =>
  typeof value === 'string' ? value.slice(0, longest) : otherwise;
/**
 * A number out of range moves to the nearest limit, while anything else takes the fallback. For an
 * item's seconds, 0 becomes 1, but NaN or a text becomes 15.
 */
const asNumber = (value: unknown, least: number, most: number, otherwise: number): number =>
  typeof value === 'number' && Number.isFinite(value) ? Math.min(most, Math.max(least, value)) : otherwise;

/**
 * `position` is the place in the list counted from 0, so a third item without an id becomes
 * `question-2`.
 */
function normalizeItem(value: unknown, position: number): QuizItem {
  const item = asRecord(value);
  return {
    id: asText(item.id, 100, `question-${position}`),
    question: asText(item.question, 1200, ''),
    answer: asText(item.answer, 1200, ''),
    seconds: asNumber(item.seconds, 1, LONGEST_SECONDS, 15),
  };
}

/** Any value as a quiz that can be shown. */
export function normalizeQuiz(value: unknown): QuizState {
  const quiz = asRecord(value);
  const given = Array.isArray(quiz.items) ? quiz.items.slice(0, 200).map(normalizeItem) : [];
  // Never empty, so that `items.length - 1` is a valid last index below.
  const items = given.length > 0 ? given : [firstQuestion];
  // An index past the end moves to the last item, 5 among three questions becoming 2, while a
  // fraction such as 1.5 goes back to 0. `autoReveal` is on unless it is exactly false, and
  // `startOnTake` off unless it is exactly true.
  return {
    title: asText(quiz.title, 80, 'Q&A'),
    items,
    index: Number.isInteger(quiz.index) ? asNumber(quiz.index, 0, items.length - 1, 0) : 0,
    elapsedMs: asNumber(quiz.elapsedMs, 0, LONGEST_SECONDS * 1000, 0),
    startedAt: typeof quiz.startedAt === 'number' && quiz.startedAt >= 0 ? quiz.startedAt : null,
    reveal: quiz.reveal === 'show' || quiz.reveal === 'hide' ? quiz.reveal : 'auto',
    autoReveal: quiz.autoReveal !== false,
    startOnTake: quiz.startOnTake === true,
    accent: typeof quiz.accent === 'string' && /^#[0-9a-f]{6}$/i.test(quiz.accent) ? quiz.accent : '#38bdf8',
  };
}

/** Begins the countdown of the current question, unless it runs or its time is used up. */
export function startQuiz(quiz: QuizState, now: number): QuizState {
  const allowed = (quiz.items[quiz.index]?.seconds ?? 0) * 1000;
  // `elapsedMs` is kept, so a start after a pause goes on from there. When nothing is to begin,
  // the same object comes back.
  return quiz.startedAt === null && quiz.elapsedMs < allowed ? { ...quiz, startedAt: now } : quiz;
}

export type QuizStatus = {
  readonly item: QuizItem;
  /** Milliseconds. */
  readonly remaining: number;
  readonly expired: boolean;
  readonly answerVisible: boolean;
  readonly running: boolean;
  /** Counts a second that has begun. */
  readonly seconds: number;
};

export function quizStatusAt(value: unknown, now: number): QuizStatus {
  const quiz = normalizeQuiz(value);
  const item = quiz.items[quiz.index] ?? firstQuestion;
  // With 15 seconds allowed and 14,200 ms used, 800 ms remain: `seconds` shows 1 and the answer is
  // still held back. It reaches 0 only together with `expired`.
  const remaining = Math.max(0, item.seconds * 1000 - timerElapsedMs(quiz, now));
  const expired = remaining === 0;
  return {
    item,
    remaining,
    expired,
    answerVisible: quiz.reveal === 'show' || (quiz.reveal === 'auto' && quiz.autoReveal && expired),
    running: quiz.startedAt !== null && !expired,
    seconds: Math.ceil(remaining / 1000),
  };
}

/**
 * `reveal` returns to `auto` along with the full time, so an answer shown by hand is hidden again.
 */
const waiting = { elapsedMs: 0, startedAt: null, reveal: 'auto', startOnTake: false } as const;

/** Another question, which waits for its start. */
export function selectQuizItem(value: unknown, index: number): QuizState {
  const quiz = normalizeQuiz(value);
  // Stepping past either end stays on the same question, but still gives it back its full time.
  return { ...quiz, ...waiting, index: clamp(index, 0, quiz.items.length - 1) };
}

export type QuizAction = 'next' | 'previous' | 'reset' | 'reveal' | 'hide' | 'pause' | 'start';

export function applyQuizAction(value: unknown, action: QuizAction, now: number): QuizState {
  const quiz = normalizeQuiz(value);
  switch (action) {
    case 'next':
      return selectQuizItem(quiz, quiz.index + 1);
    case 'previous':
      return selectQuizItem(quiz, quiz.index - 1);
    case 'reset':
      return { ...quiz, ...waiting };
    case 'reveal':
      // Only the answer's visibility changes here; a running countdown goes on.
      return { ...quiz, reveal: 'show' };
    case 'hide':
      return { ...quiz, reveal: 'hide' };
    case 'pause': {
      // Caps the used time at what the question allows. A pause after the end therefore keeps it
      // expired, and `startQuiz` won't begin it again until a reset or another selection.
      const allowed = quizStatusAt(quiz, now).item.seconds * 1000;
      return {
        ...quiz,
        elapsedMs: Math.min(allowed, timerElapsedMs(quiz, now)),
        startedAt: null,
        startOnTake: false,
      };
    }
    case 'start':
      return startQuiz(quiz, now);
  }
}
