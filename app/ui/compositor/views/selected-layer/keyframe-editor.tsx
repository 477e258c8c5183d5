/*
 * Lists the edited layer's keyframes in order and offers the buttons that set, step through,
 * select and remove them. Layer and parameter come from the shell's state and changes go back as
 * operations, so the editor holds no state of its own. The playhead's time and each row are
 * separate components, to keep frequent redrawing small.
 */
import { memo } from 'react';
import { Button, Choice, withDeleteConfirmation } from '../../../kit/index.ts';
import {
  compareKeyframes,
  formatParameterValue,
  type Keyframe,
  type KeyframeParameter,
  keyframeParameterLabel,
  keyframeParameters,
} from '../../../program/model/keyframe.ts';
import { layerToEdit, useSelectedLayerId } from '../../../program/views/selected-layer.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { inSeconds } from '../../model/timeline.ts';
import {
  removeKeyframe,
  selectKeyframe,
  setKeyframeAtPlayhead,
  setTransformKeyframes,
  stepKeyframeSelection,
} from '../../operations/keyframes.ts';
import { changeCompositor } from '../../operations/layers.ts';
import shared from '../compositor.module.css';
import { named } from '../layer-fields.tsx';
import { usePlayhead } from '../use-playhead.ts';
import css from './keyframe-editor.module.css';
import { Section } from './section.tsx';

const parameters = named(keyframeParameters, keyframeParameterLabel);

export function KeyframeEditor() {
  const shell = useShell();
  const id = useSelectedLayerId();
  // A layer without keyframes counts as an empty list, which gives the count 0 and the note in
  // place of the list. The array belongs to the state: toSorted below makes a sorted copy, where
  // sort would reorder the layer's own.
  const { keyframes = [] } = useSelected((state) => layerToEdit(state, id));
  const parameter = useSelected((state) => state.compositor.keyframeParameter);
  // useRun is a hook, so its calls stand outside the branch on keyframes.length and come in the
  // same order at each drawing.
  return (
    <Section title="Keyframes" state={keyframes.length}>
      <p className={shared.note}>
        {keyframes.length} on this layer / playhead <PlayheadReadout />
      </p>
      <div className={shared.fields}>
        <Choice<KeyframeParameter>
          label="Parameter"
          of={parameters}
          value={parameter}
          onValue={(keyframeParameter) => shell.run(changeCompositor, { keyframeParameter })}
        />
        <Button tone="primary" onClick={useRun(setKeyframeAtPlayhead, id, parameter)}>
          Set Keyframe
        </Button>
      </div>
      <div className={shared.fields}>
        <Button onClick={useRun(stepKeyframeSelection, -1)}>Prev</Button>
        <Button onClick={useRun(stepKeyframeSelection, 1)}>Next</Button>
        <Button style={{ flexGrow: 3 }} onClick={useRun(setTransformKeyframes)}>
          Set Transform Set
        </Button>
      </div>
      {keyframes.length === 0 ? (
        <p className={shared.note}>No keyframes yet</p>
      ) : (
        <ol aria-label="Keyframes">
          {keyframes.toSorted(compareKeyframes).map((keyframe) => (
            <KeyframeRow key={keyframe.id} layerId={id} keyframe={keyframe} marked={keyframe.parameter === parameter} />
          ))}
        </ol>
      )}
    </Section>
  );
}

/**
 * Reads the playhead in a component of its own, so that its steps redraw this text and not the
 * whole editor.
 */
const PlayheadReadout = () => inSeconds(usePlayhead());

type KeyframeRowProps = { readonly layerId: string; readonly keyframe: Keyframe; readonly marked: boolean };

/**
 * One component per row, since a hook such as useRun may not be called in a loop whose length
 * changes. memo skips a row while layerId, the keyframe object and marked stay the same: choosing
 * another parameter redraws just the rows whose mark turns.
 */
const KeyframeRow = memo(function KeyframeRow({ layerId, keyframe, marked }: KeyframeRowProps) {
  // An undefined data-marked leaves the attribute out; false would be written as the text "false"
  // and still match a selector that asks for the attribute alone.
  return (
    <li className={css.row} data-marked={marked || undefined}>
      <button type="button" className={css.keyframe} onClick={useRun(selectKeyframe, layerId, keyframe)}>
        {keyframeParameterLabel(keyframe.parameter)}
        <span>
          {inSeconds(keyframe.time)} / {formatParameterValue(keyframe.value)}
        </span>
      </button>
      <Button tone="quiet" onClick={withDeleteConfirmation(useRun(removeKeyframe, layerId, keyframe.id), 'Remove')}>
        Remove
      </Button>
    </li>
  );
});
