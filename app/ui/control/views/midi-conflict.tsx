import { Button, Column, Notice, Row } from '../../kit/index.ts';
import { bringIntoSight } from '../../kit/use-in-sight.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { parameterMidiMapper } from '../engine/parameter-midi-mapper.ts';
import { isSameInput } from '../model/midi-input.ts';
import { settleMidiConflict } from '../operations/learn.ts';
import css from './midi-control-panel.module.css';

/** Asks what becomes of a control that was taught a second target. */
export function MidiConflict() {
  const shell = useShell();
  const mapper = useEngine(parameterMidiMapper);
  const conflict = useSelected(({ control }) => control.midiConflict);
  const bindings = useSelected(({ control }) => control.midiBindings);
  if (!conflict) return null;
  // A control on screen takes the message for itself: beside it, the command would never run.
  const isOnScreen = mapper.holds(conflict);
  const others = bindings.filter((other) => other.command !== conflict.command && isSameInput(other, conflict));
  const targets = [...(isOnScreen ? ['a control on screen'] : []), ...others.map(({ label }) => label)];
  const replace = () => {
    mapper.release(conflict);
    shell.run(settleMidiConflict, 'replace');
  };
  return (
    // The learn may have begun far from a panel that is scrolled down.
    <div ref={bringIntoSight}>
      <Column>
        <Notice tone="warn">{`${conflict.label}: this exact device, channel and control already has a target.`}</Notice>
        {targets.length > 0 && <p className={css.hint}>Mapped now: {targets.join(', ')}</p>}
        <Row wrap>
          <Button onClick={replace}>Replace existing targets</Button>
          <Button
            disabled={isOnScreen}
            title={isOnScreen ? 'A control on screen can’t share its MIDI control' : undefined}
            onClick={() => shell.run(settleMidiConflict, 'keep-both')}
          >
            Keep both targets
          </Button>
          <Button onClick={() => shell.run(settleMidiConflict, 'cancel')}>Cancel</Button>
        </Row>
      </Column>
    </div>
  );
}
