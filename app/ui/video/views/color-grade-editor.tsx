/*
 * Edits a grade inside a disclosure, with all its controls working on one draft. The value is
 * first passed through `readColorGrade`, so the controls get a grade even where the holder has
 * none. Sliders, wheels and curve points hand the draft a function from the grade before to the
 * next one, so steps made in different controls build on each other. Moves under way go to
 * `draft.drag`, single edits such as a typed number or a paste to `draft.commit`. "Reset all"
 * alone goes round the draft and tells the holder `undefined`.
 */
import { useState } from 'react';
import { Button, CheckBox, Column, Disclosure, NumberField, Row, Slider } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { gradeClipboard } from '../engine/grade-clipboard.ts';
import { type ColorGrade, isColorGradeActive, readColorGrade, wheelNames } from '../model/color-grade.ts';
import { ColorWheel } from './color-wheel.tsx';
import { CurveEditor } from './curve-editor.tsx';
import css from './editors.module.css';
import { keepEditorKeys } from './pad.ts';
import { useDraft } from './use-draft.ts';

type ColorGradeEditorProps = {
  readonly value: ColorGrade | undefined;
  /** Hears nothing after "Reset all": the holder has no grade any more. */
  readonly onChange: (grade: ColorGrade | undefined) => void;
  readonly title?: string;
  readonly initiallyOpen?: boolean;
};

/** The one editor of a grade, whoever holds it. */
export function ColorGradeEditor({
  value,
  onChange,
  title = 'Color grading',
  initiallyOpen = false,
}: ColorGradeEditorProps) {
  // Follows the toggle event of the disclosure. The controls are mounted only while it is open, so
  // closing it also ends their draft and forgets which view was showing.
  const [isOpen, setOpen] = useState(initiallyOpen);
  return (
    <Disclosure
      title={value?.enabled === false ? `${title} · bypass` : title}
      state={isColorGradeActive(value) && 'On'}
      open={isOpen}
      onToggle={({ currentTarget }) => setOpen(currentTarget.open)}
    >
      {isOpen && <GradeControls title={title} grade={readColorGrade(value)} onChange={onChange} />}
    </Disclosure>
  );
}

type Range = readonly [label: string, field: NumberName, min: number, max: number];
/**
 * The fields that hold one plain number, which lets `sliderRow` read and write each by its name.
 * `enabled`, the wheels and the curves have controls of their own.
 */
type NumberName = 'strength' | 'exposure' | 'contrast' | 'pivot' | 'saturation' | 'temperature' | 'tint';

/**
 * Drawn in this order, under the wheels. Strength is not among them because its row stays in place
 * when the curves are shown.
 */
const primaries: readonly Range[] = [
  ['Exposure (stops)', 'exposure', -4, 4],
  ['Contrast', 'contrast', 0, 2],
  ['Pivot', 'pivot', 0.05, 0.95],
  ['Saturation', 'saturation', 0, 2],
  ['Temperature', 'temperature', -1, 1],
  ['Tint', 'tint', -1, 1],
];

type ControlsProps = Pick<ColorGradeEditorProps, 'onChange'> & { readonly title: string; readonly grade: ColorGrade };

function GradeControls({ title, grade, onChange }: ControlsProps) {
  // Switching views unmounts the other one, so the curve editor starts again at luma with no point
  // selected.
  const [showsCurves, setShowsCurves] = useState(false);
  // The clipboard belongs to the module and not to this editor, so a grade copied here can be
  // pasted into another one. Paste stays disabled until it holds something.
  const copied = useSignal(gradeClipboard);
  const draft = useDraft(grade, onChange);

  // The slider drags and the number field commits, both through `set`. Rounding to three places is
  // for display: a value of 0.12345 shows as 0.123 and stays as it is until someone edits it.
  const sliderRow = ([label, field, min, max]: Range) => {
    const range = { min, max, step: 0.01 };
    // Builds on the `before` it is given and not on the drawn `grade`. With exposure moved to 1
    // and tint to 0.5 before a redraw, the second step still carries the first.
    const set = (to: number) => (before: ColorGrade) => ({ ...before, [field]: to });
    return (
      <div key={field} className={css.sliderRow}>
        <span>{label}</span>
        <Slider
          {...range}
          aria-label={`${title} ${label}`}
          value={grade[field]}
          onChange={({ target }) => draft.drag(set(target.valueAsNumber))}
        />
        <NumberField
          {...range}
          aria-label={`${title} ${label} value`}
          value={Number(grade[field].toFixed(3))}
          onValue={(typed) => draft.commit(set(typed))}
        />
      </div>
    );
  };

  return (
    <Column gap={8} onKeyDown={keepEditorKeys}>
      <Row wrap>
        <CheckBox
          grow
          label="Enable"
          aria-label={`${title} enabled`}
          checked={grade.enabled}
          onChange={({ target }) => draft.commit((before) => ({ ...before, enabled: target.checked }))}
        />
        <Button onClick={() => gradeClipboard.set(grade)}>Copy</Button>
        <Button disabled={!copied} onClick={() => draft.commit((before) => copied ?? before)}>
          Paste
        </Button>
        <Button
          onClick={() => {
            // Must come before the holder is told: a step still waiting in the draft could
            // otherwise arrive after `undefined` and bring the grade back.
            draft.drop();
            onChange(undefined);
          }}
        >
          Reset all
        </Button>
      </Row>
      {sliderRow(['Strength', 'strength', 0, 1])}
      <Row>
        <Button pressed={!showsCurves} onClick={() => setShowsCurves(false)}>
          Wheels & primary
        </Button>
        <Button pressed={showsCurves} onClick={() => setShowsCurves(true)}>
          Curves
        </Button>
      </Row>
      {showsCurves ? (
        <CurveEditor title={title} grade={grade} draft={draft} />
      ) : (
        <>
          <div className={css.wheels}>
            {wheelNames.map((name) => (
              <ColorWheel
                key={name}
                label={name}
                value={grade.wheels[name]}
                onChange={(change) =>
                  draft.drag(({ wheels, ...rest }) => ({
                    ...rest,
                    wheels: { ...wheels, [name]: { ...wheels[name], ...change(wheels[name]) } },
                  }))
                }
              />
            ))}
          </div>
          {primaries.map(sliderRow)}
        </>
      )}
    </Column>
  );
}
