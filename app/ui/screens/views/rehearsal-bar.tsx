/*
 * Switches the previews between the current feeds and a rehearsal, and runs the preview countdown.
 * All of its state lives in the desk's rehearsal signals, so other views reading them follow at
 * once and nothing is lost when the bar unmounts. The cue choice is drawn only while rehearsing.
 */
import { Pause, Play, RotateCcw, Timer } from 'lucide-react';
import { Button, Choice, Icon } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { screensDesk } from '../engine/screens-desk.ts';
import { rehearsalCues, rehearsed } from '../model/screen-feed.ts';
import css from './plan-panel.module.css';

export function RehearsalBar() {
  const { rehearsal } = useEngine(screensDesk);
  const rehearsing = useSignal(rehearsal.rehearsing);
  const cueId = useSignal(rehearsal.cueId);
  // The stored cue id is resolved against these cues before it is shown, so the choice names the
  // cue that rehearsed finds, or "No cue selected" when it finds none.
  const cues = useSelected(rehearsalCues);
  return (
    <div className={css.bar}>
      <Button pressed={!rehearsing} onClick={() => rehearsal.rehearsing.set(false)}>
        Current feeds
      </Button>
      <Button pressed={rehearsing} onClick={() => rehearsal.begin()}>
        Rehearsal
      </Button>
      {rehearsing && (
        <Choice
          aria-label="Rehearsal cue"
          style={{ flex: '0 1 200px' }}
          of={cues.map(({ id, title }) => [id, title] as const)}
          value={rehearsed(cues, cueId).current?.id ?? ''}
          missing="No cue selected"
          onValue={(cueId) => rehearsal.cueId.set(cueId)}
        />
      )}
      <span className={names(css.mode, rehearsing && css.warning)}>
        {rehearsing ? 'REHEARSAL / live outputs unchanged' : 'Read-only feed preview'}
      </span>
      <Icon of={Timer} />
      <CountdownButtons />
    </div>
  );
}

function CountdownButtons() {
  const { rehearsal } = useEngine(screensDesk);
  const { start, elapsed } = useSignal(rehearsal.clock);
  // A null start means the countdown stands still; elapsed keeps what has already run. With start
  // null and elapsed 5000 the first button reads "Resume preview countdown", start and reset are
  // enabled, and pause is not.
  const running = start !== null;
  const begin = running ? 'Countdown running' : `${elapsed > 0 ? 'Resume' : 'Start'} preview countdown`;
  // The first entry of each row is both the React key and the action passed to runClock, so it
  // must stay a word that runClock accepts.
  const buttons = [
    ['start', begin, Play, !running],
    ['pause', 'Pause preview countdown', Pause, running],
    ['reset', 'Reset preview countdown', RotateCcw, running || elapsed > 0],
  ] as const;
  return buttons.map(([action, name, icon, enabled]) => (
    <Button
      key={action}
      icon
      aria-label={name}
      title={name}
      disabled={!enabled}
      onClick={() => rehearsal.runClock(action)}
    >
      <Icon of={icon} />
    </Button>
  ));
}
