import { Button, Column, Disclosure, Row, Select } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { controllerFeedback } from '../engine/controller-feedback.ts';
import css from './midi-control-panel.module.css';

export function FeedbackDrawer() {
  const feedback = useEngine(controllerFeedback);
  const outputs = useSignal(feedback.outputs);
  const status = useSignal(feedback.status);
  const chosen = useSelected(({ control }) => control.midiOutputId);
  const isOn = useSelected(({ control }) => control.midiFeedback);
  return (
    <Disclosure title="MIDI controller feedback" aria-label="MIDI controller feedback" state={isOn ? 'On' : 'Off'}>
      <Column>
        <p className={css.hint}>
          Feedback starts off every session. Select one output, then enable standard CC/note LED and motor-fader state.
          SysEx is never requested. Conflicted feedback addresses are skipped.
        </p>
        <Select
          aria-label="Select MIDI feedback output"
          value={chosen}
          onChange={({ target }) => feedback.chooseOutput(target.value)}
        >
          <option value="">Select MIDI feedback output</option>
          {outputs.map(({ id, manufacturer, name }, place) => (
            <option key={id} value={id}>
              {[manufacturer, name].filter(Boolean).join(' ') || `MIDI output ${place + 1}`}
            </option>
          ))}
        </Select>
        <Row wrap>
          <Button disabled={!chosen || isOn} onClick={() => feedback.enableMidiFeedback()}>
            Enable feedback
          </Button>
          <Button disabled={!isOn} onClick={() => feedback.stopMidiFeedback()}>
            Disable feedback
          </Button>
        </Row>
        <p role="status" className={css.hint}>
          {status}
        </p>
      </Column>
    </Disclosure>
  );
}
