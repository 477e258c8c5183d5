/*
 * Draws the form for a timer in its four modes and shows only the fields that the current mode
 * uses. The stored value is made readable on each render, and each edit is merged over it and
 * handed to `onChange` as a whole timer. Start, pause and reset go to `onAction` where the parent
 * gives one, otherwise they are applied here. The only state of its own is the half-typed date in
 * `TargetField`.
 */
import { useState } from 'react';
import { Button, CheckBox, Choice, Column, NumberField, Row, TextField } from '../../kit/index.ts';
import { applyTimerAction, type ClockAction, type TimerState, timerOrDefault } from '../model/timer.ts';
import css from './layer-controls.module.css';

const modes = {
  countdown: 'Countdown duration',
  target: 'Countdown to date / time',
  stopwatch: 'Count up / stopwatch',
  clock: 'Current clock',
} as const;
const formats = { compact: 'Minutes : seconds (hours when needed)', hours: 'Hours : minutes : seconds' } as const;
const finishes = {
  zero: 'Stay at zero',
  message: 'Show a message',
  overtime: 'Count overtime',
  hide: 'Hide timer',
} as const;
/**
 * Tied to the check box for the background: switching that on while 'clean' is chosen also moves
 * the style to 'panel', while 'pill' stays. Switching it off leaves the style alone.
 */
const appearances = { clean: 'Transparent', panel: 'Dark panel', pill: 'Rounded badge' } as const;

/**
 * Spread into a change that makes the time run so far meaningless, such as a new mode or duration:
 * nothing has elapsed, the timer stands still, and it counts as set now.
 */
const fromNow = () => ({ elapsedMs: 0, startedAt: null, setAt: Date.now() });

type TimerControlsProps = {
  /** As it is stored; whatever can't be read counts as the default. */
  readonly timer: unknown;
  /**
   * Passed on to `timerOrDefault` only; which fields are drawn depends on the timer's mode.
   */
  readonly countdown: boolean;
  readonly onChange: (timer: TimerState) => void;
  /** Takes the three buttons over, so that they reach the clock on air too. */
  readonly onAction?: (action: ClockAction) => void;
  readonly title?: string;
};

export function TimerControls({ timer: stored, countdown, onChange, onAction, title }: TimerControlsProps) {
  const timer = timerOrDefault(stored, countdown);
  // Merges over the readable timer, not over what was stored, so the first edit of a value that
  // couldn't be read hands on a complete timer.
  const change = (part: Partial<TimerState>): void => onChange({ ...timer, ...part });
  // Returns the click handler. With `onAction` the parent does all the work and `onChange` isn't
  // called as well, otherwise the action would be applied twice.
  const act = (action: ClockAction) => (): void =>
    onAction ? onAction(action) : onChange(applyTimerAction(timer, action, Date.now()));
  const { mode } = timer;
  // Only these two modes can be started and paused. A target and a clock follow the time of day,
  // so they get neither the three buttons nor the choice to start on take.
  const counts = mode === 'countdown' || mode === 'stopwatch';
  const endsAtZero = mode === 'countdown' || mode === 'target';

  const chooseMode = (next: TimerState['mode']): void => {
    // A `targetAt` of 0 means that no date was set yet. The first switch to this mode then
    // proposes the end of the present duration: 300,000 ms gives a date five minutes from now. A
    // date chosen earlier is kept.
    const target = next === 'target' && timer.targetAt === 0 ? { targetAt: Date.now() + timer.durationMs } : {};
    change({ mode: next, ...fromNow(), ...target });
  };

  return (
    <fieldset className={css.group}>
      <legend>{title ?? 'Countdown / Timer'}</legend>
      <Column gap={12}>
        <Choice label="Mode" of={modes} value={mode} onValue={chooseMode} />
        {mode === 'countdown' && (
          <NumberField
            label="Duration (seconds)"
            min={0}
            max={3_599_999}
            step={1}
            value={timer.durationMs / 1000}
            onValue={(seconds) => change({ durationMs: seconds * 1000, ...fromNow() })}
          />
        )}
        {mode === 'target' && <TargetField value={timer.targetAt} onValue={(targetAt) => change({ targetAt })} />}
        {counts && (
          <>
            <Row wrap>
              <Button onClick={act('start')}>Start timer</Button>
              <Button onClick={act('pause')}>Stop / pause timer</Button>
              <Button onClick={act('reset')}>Reset timer</Button>
            </Row>
            <CheckBox
              label="Start when taken to Program"
              checked={timer.startOnTake}
              onChange={({ target }) => change({ startOnTake: target.checked })}
            />
          </>
        )}
        {mode === 'clock' ? (
          <CheckBox
            label="12-hour clock"
            checked={timer.hour12}
            onChange={({ target }) => change({ hour12: target.checked })}
          />
        ) : (
          <Choice label="Display" of={formats} value={timer.format} onValue={(format) => change({ format })} />
        )}
        {endsAtZero && <AtZero timer={timer} change={change} />}
        <CheckBox
          label="Show background"
          checked={timer.background === true}
          onChange={({ target: { checked } }) =>
            change({ background: checked, ...(checked && timer.appearance === 'clean' && { appearance: 'panel' }) })
          }
        />
        <Row>
          <NumberField
            label="Width %"
            min={1}
            max={400}
            step={1}
            value={timer.widthPercent ?? 64}
            onValue={(widthPercent) => change({ widthPercent })}
          />
          <NumberField
            label="Height %"
            min={1}
            max={400}
            step={1}
            value={timer.heightPercent ?? 22}
            onValue={(heightPercent) => change({ heightPercent })}
          />
        </Row>
        <Choice
          label="Style"
          of={appearances}
          value={timer.appearance}
          onValue={(appearance) => change({ appearance })}
        />
        <p className={css.note}>
          Start, stop/pause and reset also control this timer on air. Other edits affect Preview until Take.
        </p>
      </Column>
    </fieldset>
  );
}

/**
 * `value` and `at` are milliseconds since 1970; 0 is shown as an empty field.
 */
type TargetFieldProps = { readonly value: number; readonly onValue: (at: number) => void };

/** On the way to another date the field holds none, or one of the year 202: the clock waits until it is whole. */
function TargetField({ value, onValue }: TargetFieldProps) {
  // What the field holds while someone types, undefined otherwise. Without it an incomplete date
  // would at once be replaced by the last stored one. Leaving the field clears it, so an entry
  // that was never whole gives way to the stored date.
  const [typed, setTyped] = useState<string>();
  return (
    <TextField
      label="Target date and time"
      type="datetime-local"
      value={typed ?? (value === 0 ? '' : localMinute(value))}
      onChange={({ target }) => {
        setTyped(target.value);
        const at = new Date(target.value).getTime();
        // An incomplete date arrives as an empty string, whose time is NaN, and the year 202 lies
        // before 1970, so its time is negative. Both fail this comparison and aren't reported. A
        // whole one such as '2031-12-25T22:30' has no zone and is read as local time.
        if (at >= 0) onValue(at);
      }}
      onBlur={() => setTyped(undefined)}
    />
  );
}

type AtZeroProps = { readonly timer: TimerState; readonly change: (part: Partial<TimerState>) => void };

/**
 * Choosing another finish only hides the message field: the text stays in the timer and is there
 * again when 'message' is chosen.
 */
function AtZero({ timer, change }: AtZeroProps) {
  return (
    <>
      <Choice label="At zero" of={finishes} value={timer.finish} onValue={(finish) => change({ finish })} />
      {timer.finish === 'message' && (
        <TextField
          label="Message"
          maxLength={160}
          value={timer.message}
          onChange={({ target }) => change({ message: target.value })}
        />
      )}
      <NumberField
        label="Warning at (seconds)"
        min={0}
        max={3600}
        value={timer.warningSeconds}
        onValue={(warningSeconds) => change({ warningSeconds })}
      />
      <CheckBox
        label="Show progress bar"
        checked={timer.progress}
        onChange={({ target }) => change({ progress: target.checked })}
      />
    </>
  );
}

/** As a date field takes it: the time of this place, to the minute. */
function localMinute(at: number): string {
  // `toISOString` writes UTC, so the moment is shifted first. One hour east of UTC the offset is
  // -60: 12:00 UTC becomes 13:00, which is what a clock there shows. The result is good only for
  // printing, as it is a different moment.
  const here = new Date(at - new Date(at).getTimezoneOffset() * 60_000);
  // Sixteen characters reach to the minutes, as in '2031-12-25T22:30', and drop seconds and zone.
  return here.toISOString().slice(0, 16);
}
