/*
 * Lets the user name a scene, choose how it fades and save it, with the library of saved scenes
 * below. The name, fade time and curve are kept in the workspace and not in component state, so
 * each change is written there at once. The save button hands over nothing but the console, so the
 * workspace must already hold these values when it is pressed.
 */
import { Button, NumberField, Panel, Row, TextField } from '../../../kit/index.ts';
import { saveNewScene } from '../../engine/programmer-edits.ts';
import { LONGEST_NAME } from '../../model/show-edits.ts';
import { FadeCurveChoice } from '../fade-curve-choice.tsx';
import { useConsole, useDesk, useWorkspace } from '../use-desk.ts';
import { SceneLibrary } from './scene-library.tsx';

export function ScenesPanel() {
  return (
    <Panel title="Saved scenes">
      <SceneRecorder />
      <SceneLibrary />
    </Panel>
  );
}

function SceneRecorder() {
  const desk = useConsole();
  const cannotSave = useDesk(({ show, recoveryNeeded }) => show.fixtures.length === 0 || recoveryNeeded);
  // The workspace keeps the fade in milliseconds while the field shows seconds: 2.5 is stored as
  // 2500. Rounding keeps the stored number whole, since steps of 0.1 aren't exact in binary.
  return (
    <>
      <Row>
        <TextField
          grow
          label="Scene name"
          aria-label="Programmer scene name"
          maxLength={LONGEST_NAME}
          value={useWorkspace('sceneName')}
          onChange={({ target }) => desk.setWorkspace({ sceneName: target.value })}
        />
        <NumberField
          label="Fade (seconds)"
          min={0}
          max={60}
          step={0.1}
          value={useWorkspace('fadeMs') / 1000}
          style={{ width: 96 }}
          onValue={(seconds) => desk.setWorkspace({ fadeMs: Math.round(seconds * 1000) })}
        />
      </Row>
      <Row style={{ alignItems: 'end' }}>
        <FadeCurveChoice
          name="Programmer scene fade curve"
          value={useWorkspace('fadeCurve')}
          onValue={(fadeCurve) => desk.setWorkspace({ fadeCurve })}
        />
        <Button
          tone="primary"
          title="Records the whole stage as it looks now"
          disabled={cannotSave}
          onClick={() => saveNewScene(desk)}
        >
          Save new scene
        </Button>
      </Row>
    </>
  );
}
