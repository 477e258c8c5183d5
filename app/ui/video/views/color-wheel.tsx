/*
 * Turns a press, a drag or an arrow key on a round pad into the `rgb` of a wheel, and a slider
 * into its `master`. The wheel keeps no state: the mark is computed from `rgb` at each drawing,
 * and edits leave as functions that return just the changed part, for the holder to merge.
 */
import { Slider } from '../../kit/index.ts';
import { type GradeWheel, rgbToWheelPoint, wheelPointToRgb } from '../model/color-grade.ts';
import css from './editors.module.css';
import { dragProps, markAt, pointOn, stepped } from './pad.ts';

type ColorWheelProps = {
  readonly label: string;
  readonly value: GradeWheel;
  /** `change` hears where the wheel stands by then: a key may follow a press before that is drawn. */
  readonly onChange: (change: (before: GradeWheel) => Partial<GradeWheel>) => void;
};

/** Tints one range of the tones; the slider under it makes that range lighter or darker. */
export function ColorWheel({ label, value: { rgb, master }, onChange }: ColorWheelProps) {
  const point = rgbToWheelPoint(rgb);
  return (
    <div className={css.wheel}>
      <div
        role="slider"
        tabIndex={0}
        className={css.hues}
        title="Double-click to reset"
        aria-label={`${label} color wheel`}
        aria-valuemin={0}
        aria-valuemax={1}
        aria-valuenow={Math.hypot(point.x, point.y)}
        aria-valuetext={rgb.map((level) => level.toFixed(2)).join(', ')}
        {...dragProps((event) => {
          // Shares of the pad run from 0 to 1, wheel points from -1 to 1 with the centre at 0. A
          // press at x 0.75, y 0.5 becomes (0.5, 0); the mark's style does the reverse.
          const { x, y } = pointOn(event.currentTarget, event);
          onChange(() => ({ rgb: wheelPointToRgb(2 * x - 1, 2 * y - 1) }));
        })}
        onKeyDown={(event) => {
          // Stepping from the origin yields the bare step, not a position, so that it can be added
          // to wherever the wheel stands by then.
          const way = stepped(event, { x: 0, y: 0 }, 0.02, 0.1);
          if (!way) return;
          // Reads the point from `before` because `point` is as old as the last drawing. Three
          // quick presses of the right arrow must add up to 0.06, not stay at 0.02.
          onChange((before) => {
            const { x, y } = rgbToWheelPoint(before.rgb);
            return { rgb: wheelPointToRgb(x + way.x, y + way.y) };
          });
        }}
        onDoubleClick={() => onChange(() => ({ rgb: [0, 0, 0], master: 0 }))}
      >
        <span className={css.mark} style={markAt({ x: (point.x + 1) / 2, y: (point.y + 1) / 2 })} />
      </div>
      <Slider
        label={label}
        aria-label={`${label} master`}
        min={-1}
        max={1}
        step={0.01}
        value={master}
        reading={master.toFixed(2)}
        onChange={({ target }) => onChange(() => ({ master: target.valueAsNumber }))}
      />
    </div>
  );
}
