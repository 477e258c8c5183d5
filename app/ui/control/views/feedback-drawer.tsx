import { Button, Choice, Column, Disclosure, Row, StatusLine } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { controllerFeedback } from '../engine/controller-feedback.ts';
import css from './midi-control-panel.module.css';

export function FeedbackDrawer() {
  const feedback = useEngine(controllerFeedback);
  const outputs = useSignal(feedback.outputs);
  const chosen = useSelected(({ control }) => control.midiOutputId);
  const isOn = useSelected(({ control }) => control.midiFeedback);
  return (
    <Disclosure title="MIDI controller feedback" aria-label="MIDI controller feedback" state={isOn ? 'On' : 'Off'}>
      <Column>
        <p className={css.hint}>
          Feedback starts off every session. Select one output, then enable standard CC/note LED and motor-fader state.
          SysEx is never requested. Conflicted feedback addresses are skipped.
        </p>
        <Choice
          aria-label="Select MIDI feedback output"
          of={[
            ['', 'Select MIDI feedback output'],
            ...outputs.map(
              ({ id, manufacturer, name }, place) =>
                [id, [manufacturer, name].filter(Boolean).join(' ') || `MIDI output ${place + 1}`] as const,
            ),
          ]}
          value={chosen}
          missing="MIDI output not connected"
          onValue={(id) => feedback.chooseOutput(id)}
        />
        <Row wrap>
          <Button disabled={!chosen || isOn} onClick={() => feedback.enableMidiFeedback()}>
            Enable feedback
          </Button>
          <Button disabled={!isOn} onClick={() => feedback.stopMidiFeedback()}>
            Disable feedback
          </Button>
        </Row>
        <StatusLine of={feedback.status} />
      </Column>
    </Disclosure>
  );
}
