/*
 * Draws one curve of a grade at a time and edits its points by pointer, keys or number fields.
 * Which curve is shown and which point is selected is local state; the points themselves live in
 * the grade, and edits to them go through the draft handed in. Moves of a point are applied to the
 * curve as the draft has it by then, while adding, removing and resetting put a whole new curve in
 * its place. The drawing below the points is sampled from the same curve, so line and marks agree.
 */
import { useRef, useState } from 'react';
import { Button, Choice, Column, NumberField, Row, withDeleteConfirmation } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import type { ColorGrade } from '../model/color-grade.ts';
import { isEndOf, isHueCurve, withNewPoint, withPointAt } from '../model/curve-edits.ts';
import {
  type CurvePoint,
  evaluateGradeCurve,
  type GradeCurve,
  type GradeCurveKey,
  gradeCurveLabels,
  identityCurve,
  isChannelCurve,
} from '../model/grade-curves.ts';
import css from './editors.module.css';
import { dragProps, markAt, pointOn, stepped } from './pad.ts';
import type { Draft } from './use-draft.ts';

type CurveEditorProps = { readonly title: string; readonly grade: ColorGrade; readonly draft: Draft<ColorGrade> };

export function CurveEditor({ title, grade, draft }: CurveEditorProps) {
  const [key, setKey] = useState<GradeCurveKey>('luma');
  // An index into the current curve, with -1 for none. `curve[-1]` is undefined, which hides the
  // row with the number fields and the remove button.
  const [selected, select] = useState(-1);
  const area = useRef<HTMLFieldSetElement>(null);
  const curve = grade.curves[key];
  const point = curve[selected];

  // Lifts a change of one curve to a change of the whole grade, as the draft expects it. The other
  // curves are carried over from `before`, so edits made to them since the last drawing survive.
  const changed = (change: (before: GradeCurve) => GradeCurve) => (before: ColorGrade) => ({
    ...before,
    curves: { ...before.curves, [key]: change(before.curves[key]) },
  });
  // Fixes the index now but takes the curve when the draft applies the change. That holds as long
  // as the number of points stays the same in between.
  const moved = (index: number, to: CurvePoint) => changed((before) => withPointAt(key, before, index, to));
  // For edits that alter the number of points. An old index could then mean another point, so the
  // selection is cleared unless the caller names the new place.
  const replace = (next: GradeCurve, index = -1): void => {
    draft.commit(changed(() => next));
    select(index);
  };
  // The end points keep their input, so for them the x field is disabled and only the output can
  // be typed. The spread of `point` retains the other axis.
  const field = (label: string, axis: keyof CurvePoint) => (
    <NumberField
      grow
      label={label}
      aria-label={`Curve point ${label.toLowerCase()}`}
      disabled={axis === 'x' && isEndOf(curve, selected)}
      min={0}
      max={1}
      step={0.01}
      value={Number(point?.[axis].toFixed(3))}
      onValue={(typed) => point && draft.commit(moved(selected, { ...point, [axis]: typed }))}
    />
  );

  return (
    <Column gap={8}>
      <Row style={{ alignItems: 'flex-end' }}>
        <Choice
          grow
          label="Curve"
          aria-label={`${title} curve type`}
          of={gradeCurveLabels}
          value={key}
          onValue={(chosen) => {
            // The selection has to go along with the curve: index 3 of the old one may be a
            // different point of the new one, or none.
            setKey(chosen);
            select(-1);
          }}
        />
        <Button onClick={() => replace(identityCurve(key))}>Reset curve</Button>
      </Row>
      <fieldset
        ref={area}
        aria-label={`${gradeCurveLabels[key]} curve editor`}
        className={names(css.curve, isHueCurve(key) && css.spectrum)}
        onDoubleClick={(event) => {
          // May yield nothing, in which case curve and selection stay as they are. Otherwise the
          // new point is selected at once, ready for its number fields.
          const added = withNewPoint(curve, pointOn(event.currentTarget, event));
          if (added) replace(added.curve, added.index);
        }}
      >
        <CurveDrawing of={key} curve={curve} />
        {curve.map((one, index) => (
          <span
            // biome-ignore lint/suspicious/noArrayIndexKey: a point never passes its neighbours, so its place tells it apart
            key={index}
            role="slider"
            tabIndex={0}
            aria-label={`Curve point ${index + 1}`}
            aria-valuemin={0}
            aria-valuemax={1}
            aria-valuenow={one.y}
            className={names(css.mark, index === selected && css.selected)}
            style={markAt(one)}
            onFocus={() => select(index)}
            {...dragProps(
              (event) => area.current && draft.drag(moved(index, pointOn(area.current, event))),
              () => select(index),
            )}
            onKeyDown={(event) => {
              // Steps from the point's own place, by 0.005 or, with Shift, 0.05. Other keys give
              // no result and change nothing.
              const next = stepped(event, one, 0.005, 0.05);
              if (next) draft.commit(moved(index, next));
            }}
          />
        ))}
      </fieldset>
      <p className={css.note}>Double-click to add a point. Drag points or use arrow keys; Shift moves faster.</p>
      {point && (
        <Row style={{ alignItems: 'flex-end' }}>
          {field('Input', 'x')}
          {field('Output', 'y')}
          <Button
            disabled={isEndOf(curve, selected)}
            onClick={withDeleteConfirmation(() => replace(curve.toSpliced(selected, 1)), 'Remove curve point')}
          >
            Remove point
          </Button>
        </Row>
      )}
    </Column>
  );
}

/**
 * Steps along the input axis, so the line has 151 points, both ends included. On a drawing 300
 * units wide that is one every 2 units.
 */
const SAMPLES = 150;
/**
 * Curves without an entry get no inline stroke, which leaves their colour to the style sheet.
 */
const inks: Partial<Record<GradeCurveKey, string>> = { red: '#ff6e7a', green: '#7fe099', blue: '#75b4ff' };

function CurveDrawing({ of: key, curve }: { readonly of: GradeCurveKey; readonly curve: GradeCurve }) {
  // SVG counts y downwards, hence `1 -`. An input of 0.5 with an output of 0.75 lands at 150, 50
  // in the 300 by 200 box.
  const line = Array.from({ length: SAMPLES + 1 }, (_, sample) => {
    const x = sample / SAMPLES;
    return `${300 * x},${(200 * (1 - evaluateGradeCurve(curve, x))).toFixed(1)}`;
  });
  return (
    <svg viewBox="0 0 300 200" aria-hidden="true">
      <path className={css.grid} d="M75 0V200M150 0V200M225 0V200M0 50H300M0 100H300M0 150H300" />
      <path className={css.neutral} d={isChannelCurve(key) ? 'M0 200 300 0' : 'M0 100H300'} />
      <polyline className={css.line} style={{ stroke: inks[key] }} points={line.join(' ')} />
    </svg>
  );
}
