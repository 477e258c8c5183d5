import { type KeyboardEvent, type PointerEvent, useState } from 'react';
import { holdPointer } from '../../kit/hold-pointer.ts';
import { moveSelection, type TimeRange } from '../../song/model/time.ts';
import css from './loop-range-ruler.module.css';

/** Pixels. A press that ends no further away is a click. */
const SLACK = 4;

type LoopRangeRulerProps = {
  /** For each beat. All else is in beats. */
  readonly pixels: number;
  readonly start: number;
  readonly end: number;
  readonly disabled?: boolean;
  /** The range is the loop that plays, and can be moved. */
  readonly selected?: boolean;
  /** A range that is moved ends here at the latest. */
  readonly max?: number;
  readonly onRange: (start: number, end: number) => void;
  readonly onSeek: (beat: number) => void;
};

function drawn(one: number, other: number): TimeRange {
  const start = Math.floor(Math.min(one, other));
  return { start, end: Math.max(start + 1, Math.ceil(Math.max(one, other))) };
}

/** Covers the time ruler that holds it: a drag draws a loop of whole beats or moves it, a click seeks. */
export function LoopRangeRuler(props: LoopRangeRulerProps) {
  const { pixels, start, end, disabled = false, selected = true, max, onRange, onSeek } = props;
  const [preview, setPreview] = useState<TimeRange>();
  const movable = selected && !disabled;

  const grab = (press: PointerEvent<HTMLElement>) => {
    if (press.button !== 0 || disabled) return;
    press.preventDefault();
    const ruler = press.currentTarget;
    const beatAt = (x: number) => Math.max(0, (x - ruler.getBoundingClientRect().left) / pixels);
    const pressed = beatAt(press.clientX);
    const moves = selected && !press.shiftKey && pressed >= start && pressed < end;
    let range: TimeRange | undefined;
    holdPointer(ruler, press, {
      givesBackWhenLost: true,
      giveBack: () => setPreview(undefined),
      move({ clientX }) {
        const beat = beatAt(clientX);
        if (Math.abs(clientX - press.clientX) <= SLACK) range = undefined;
        else range = moves ? moveSelection({ start, end }, beat - pressed, max) : drawn(pressed, beat);
        setPreview(range);
      },
      end(how) {
        if (how === 'given back') return;
        setPreview(undefined);
        if (range) onRange(range.start, range.end);
        else onSeek(pressed);
      },
    });
  };

  const step = (press: KeyboardEvent) => {
    const beats = press.shiftKey ? 4 : 1;
    const shift = { ArrowLeft: -beats, ArrowRight: beats, Home: -Math.ceil(start) }[press.key];
    if (shift === undefined || !movable) return;
    press.preventDefault();
    press.stopPropagation();
    const moved = moveSelection({ start, end }, shift, max);
    onRange(moved.start, moved.end);
  };

  const shown = preview ?? { start, end };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a stretch of the ruler, no part of a form
    <div
      role="group"
      aria-label="Drag to select loop range"
      title="Drag the highlighted range to move it. Shift-drag to draw a new range; click to seek."
      className={css.ruler}
      data-disabled={disabled || undefined}
      onPointerDown={grab}
    >
      <div
        role="slider"
        aria-label="Move loop selection"
        aria-valuemin={0}
        aria-valuenow={shown.start}
        aria-valuetext={`Beats ${shown.start} to ${shown.end}`}
        aria-disabled={!movable}
        tabIndex={movable ? 0 : -1}
        className={css.range}
        data-selected={selected || preview !== undefined || undefined}
        style={{ left: shown.start * pixels, width: (shown.end - shown.start) * pixels }}
        onKeyDown={step}
      >
        ↔ LOOP
      </div>
    </div>
  );
}
