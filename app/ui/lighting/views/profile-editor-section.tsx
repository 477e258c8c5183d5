import { Button, Panel, Row, TextArea } from '../../kit/index.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { addTypedProfile } from '../engine/patch-edits.ts';
import css from './lighting.module.css';
import { useConsole, useWorkspace } from './use-desk.ts';

export function ProfileEditorSection() {
  const desk = useConsole();
  return (
    <Panel title="Profile Editor" style={{ flex: 1 }}>
      <Slot name="lighting-gdtf-import" />
      <div className={css.code}>
        <TextArea
          label="Manual continuous / fixed / static-choice profile"
          aria-label="Lighting profile JSON"
          rows={14}
          spellCheck={false}
          value={useWorkspace('profileJson')}
          onChange={({ target }) => desk.setWorkspace({ profileJson: target.value })}
        />
      </div>
      <Row>
        <Button tone="primary" onClick={() => addTypedProfile(desk)}>
          Add validated profile
        </Button>
      </Row>
      <p className={css.note}>
        Supported GDTF subset: one- or two-byte continuous intensity, RGB/RGBW/amber/UV, pan, tilt, zoom and iris
        channels on DMX break 1. The worksheet can preserve an exact documented fixed safe byte that cannot be changed
        by scenes, effects, MIDI or programmer controls. The worksheet supports confirmed static choices with explicit
        home and blackout bytes for simulated scenes only. Unknown, strobe, movement and reset choices remain blocked;
        GDTF multiple functions, geometry references and package assets are skipped and reported.
      </p>
    </Panel>
  );
}
