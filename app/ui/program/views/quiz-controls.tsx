/*
 * Draws the form in which an operator writes a quiz and runs it. The stored value is normalized on
 * each render and no state is kept here, so what is shown follows from `value` alone. An edit
 * builds a whole new quiz and hands it to `change`. Picking a question and pressing a run button
 * go out through `select` and `action` instead, as an index or a name, and the parent works out
 * the new state.
 */
import {
  Button,
  CheckBox,
  Choice,
  ColorField,
  Column,
  Grid,
  NumberField,
  Row,
  TextArea,
  TextField,
  withDeleteConfirmation,
} from '../../kit/index.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { normalizeQuiz, type QuizAction, type QuizItem, type QuizState } from '../model/quiz.ts';
import css from './layer-controls.module.css';

/**
 * Drawn as buttons in this order; the first part is what `action` receives, the second is the
 * label.
 */
const actions: readonly (readonly [QuizAction, string])[] = [
  ['previous', 'Previous question'],
  ['start', 'Start countdown'],
  ['pause', 'Pause countdown'],
  ['reset', 'Reset countdown'],
  ['reveal', 'Reveal answer'],
  ['hide', 'Hide answer'],
  ['next', 'Next question'],
];

/**
 * Only the button for adding looks at this limit, `add` itself doesn't.
 */
const MOST_QUESTIONS = 200;
/** Whatever changes a question begins its time anew. */
const fresh = { elapsedMs: 0, startedAt: null, reveal: 'auto' } as const;

type QuizControlsProps = {
  /** As it is stored; whatever can't be read counts as the default. */
  readonly value: unknown;
  /** Prepares Preview. */
  readonly change: (quiz: QuizState) => void;
  /** Runs on the quiz in Preview and on air. */
  readonly action: (action: QuizAction) => void;
  /**
   * Counts from zero, though the list shows the questions numbered from 1.
   */
  readonly select: (index: number) => void;
};

export function QuizControls({ value, change, action, select }: QuizControlsProps) {
  const quiz = normalizeQuiz(value);
  const { items, index } = quiz;
  // Undefined when `index` points at no question; the fields then show empty text and 15 seconds.
  const item = items[index];
  // Replaces the question at `index` and leaves the others as they are. `fresh` has to follow
  // `quiz` to override its timing: a letter typed 8 seconds into a countdown sets `elapsedMs` to 0
  // and `startedAt` to null. Title, accent and the check boxes call `change` without `fresh`, so
  // they leave the countdown alone.
  const edit = (part: Partial<QuizItem>): void =>
    change({ ...quiz, ...fresh, items: items.map((one, at) => (at === index ? { ...one, ...part } : one)) });

  const add = (): void => {
    // A new question takes over the time of the current one, so a round of 30 seconds each is set
    // only once.
    const next: QuizItem = { id: randomUuid(), question: '', answer: '', seconds: item?.seconds ?? 15 };
    // The old length is the place of the new question: with three questions, at 0 to 2, the added
    // one is selected at 3.
    change({ ...quiz, ...fresh, items: [...items, next], index: items.length });
  };
  // Selects the question before the deleted one: 2 gives 1. Deleting the first keeps 0, where the
  // former second now stands. The button is disabled for a single question, so the list isn't
  // emptied here.
  const remove = (): void =>
    change({ ...quiz, ...fresh, items: items.filter((_, at) => at !== index), index: Math.max(0, index - 1) });

  return (
    <fieldset className={css.group}>
      <legend>Q&amp;A</legend>
      <Column gap={12}>
        <TextField
          label="Title"
          maxLength={80}
          value={quiz.title}
          onChange={({ target }) => change({ ...quiz, title: target.value })}
        />
        <Choice
          label="Question"
          of={items.map(({ question }, at) => [at, `${at + 1}. ${question.slice(0, 70) || 'New question'}`])}
          value={index}
          onValue={select}
        />
        <TextArea
          label="Question text"
          maxLength={1200}
          value={item?.question ?? ''}
          onChange={({ target }) => edit({ question: target.value })}
        />
        <TextArea
          label="Answer"
          maxLength={1200}
          value={item?.answer ?? ''}
          onChange={({ target }) => edit({ answer: target.value })}
        />
        <NumberField
          label="Countdown (seconds)"
          min={1}
          max={3_599_999}
          value={item?.seconds ?? 15}
          onValue={(seconds) => edit({ seconds })}
        />
        <Row wrap>
          <Button disabled={items.length >= MOST_QUESTIONS} onClick={add}>
            Add question
          </Button>
          <Button
            disabled={items.length === 1}
            onClick={withDeleteConfirmation(remove, 'Delete this question and its answer?')}
          >
            Delete question
          </Button>
        </Row>
        <CheckBox
          label="Reveal answer automatically at zero"
          checked={quiz.autoReveal}
          onChange={({ target }) => change({ ...quiz, autoReveal: target.checked })}
        />
        <CheckBox
          label="Start countdown when taken to Program"
          checked={quiz.startOnTake}
          onChange={({ target }) => change({ ...quiz, startOnTake: target.checked })}
        />
        <ColorField
          label="Accent"
          value={quiz.accent}
          onChange={({ target }) => change({ ...quiz, accent: target.value })}
        />
        <Grid least={130}>
          {actions.map(([name, words]) => (
            <Button
              key={name}
              disabled={(name === 'previous' && index === 0) || (name === 'next' && index === items.length - 1)}
              onClick={() => action(name)}
            >
              {words}
            </Button>
          ))}
        </Grid>
        <p className={css.note}>
          Text and timing edits prepare Preview; Take to publish. Question selection, navigation and countdown/reveal
          controls also update matching on-air layers. Each new question waits for Start.
        </p>
      </Column>
    </fieldset>
  );
}
