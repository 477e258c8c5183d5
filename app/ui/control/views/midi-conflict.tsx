import { Button, Column, Notice, Row } from '../../kit/index.ts';
import { useSelected, useShell } from '../../shell/use-shell.ts';
import { settleMidiConflict } from '../operations/learn.ts';

/** Asks what becomes of a control that was taught a second target. */
export function MidiConflict() {
  const shell = useShell();
  const conflict = useSelected(({ control }) => control.midiConflict);
  if (!conflict) return null;
  return (
    <Column>
      <Notice tone="warn">{`${conflict.label}: this exact device, channel and control already has a target.`}</Notice>
      <Row wrap>
        <Button onClick={() => shell.run(settleMidiConflict, 'replace')}>Replace existing targets</Button>
        <Button onClick={() => shell.run(settleMidiConflict, 'keep-both')}>Keep both targets</Button>
        <Button onClick={() => shell.run(settleMidiConflict, 'cancel')}>Cancel</Button>
      </Row>
    </Column>
  );
}
