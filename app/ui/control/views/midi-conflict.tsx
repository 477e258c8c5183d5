/*
 * Asks the operator what to do when a control being taught already has a target, and carries out
 * the answer. The conflict lies in the shell's state, and the question stands for as long as it is
 * there. MidiConflict gathers the present targets and binds the answers to engines and operations,
 * while MidiQuestion only draws what it is given.
 */
import { Button, Column, Notice, Row } from '../../kit/index.ts';
import { bringIntoSight } from '../../kit/use-in-sight.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { taughtMidi } from '../engine/taught-midi.ts';
import { workspaceMidi } from '../engine/workspace-midi.ts';
import { addressOf, isSameInput } from '../model/midi-input.ts';
import { settleMidiConflict } from '../operations/learn.ts';
import css from './midi-control-panel.module.css';

/** Of a command. */
export function MidiConflict() {
  const shell = useShell();
  const taught = useEngine(taughtMidi);
  const commands = useEngine(workspaceMidi);
  const conflict = useSelected(({ control }) => control.midiConflict);
  const bindings = useSelected(({ control }) => control.midiBindings);
  // Returns only after the hooks above, whose order must be the same in each render.
  if (!conflict) return null;
  // Targets come from two places: those taught beside the commands, and the stored bindings of
  // other commands. With one of each, say a fader and a command, both are listed and keeping both
  // is not offered.
  const beside = taught.targetsBeside(commands, addressOf(conflict));
  // The command being taught is left out, so it is not named as its own rival.
  const others = bindings.filter((other) => other.command !== conflict.command && isSameInput(other, conflict));
  return (
    <MidiQuestion
      label={conflict.label}
      targets={[...beside, ...others.map(({ label }) => label)]}
      onReplace={() => {
        // Frees what beside lists; the operation that follows settles the conflict in the shell's
        // state.
        taught.releaseBeside(commands, addressOf(conflict));
        shell.run(settleMidiConflict, 'replace');
      }}
      onKeepBoth={beside.length === 0 ? () => shell.run(settleMidiConflict, 'keep-both') : undefined}
      onCancel={() => shell.run(settleMidiConflict, 'cancel')}
    />
  );
}

/**
 * MidiQuestion keeps no state and closes nothing itself: it goes when its caller stops drawing it,
 * so each answer has to bring that about.
 */
type MidiQuestionProps = {
  readonly label: string;
  /** What the control does today. */
  readonly targets: readonly string[];
  readonly onReplace: () => void;
  /** Only commands can share a control. Anything else would take the message for itself. */
  readonly onKeepBoth: (() => void) | undefined;
  readonly onCancel: () => void;
};

/** Asks what becomes of a control that was taught a second target. */
export function MidiQuestion({ label, targets, onReplace, onKeepBoth, onCancel }: MidiQuestionProps) {
  return (
    // The learn may have begun far from a panel that is scrolled down.
    <div ref={bringIntoSight}>
      <Column>
        <Notice tone="warn">{`${label}: this exact device, channel and control already has a target.`}</Notice>
        {targets.length > 0 && <p className={css.hint}>Mapped now: {targets.join(', ')}</p>}
        <Row wrap>
          <Button onClick={onReplace}>Replace existing targets</Button>
          <Button
            disabled={!onKeepBoth}
            title={onKeepBoth ? undefined : 'Only commands can share a MIDI control'}
            onClick={onKeepBoth}
          >
            Keep both targets
          </Button>
          <Button onClick={onCancel}>Cancel</Button>
        </Row>
      </Column>
    </div>
  );
}
