/*
 * Draws the summed response of the equaliser's bands and turns pointer, wheel and keyboard input
 * into requested changes. It keeps no band values itself: the callbacks report a change, and the
 * curve and handles move once new props arrive. Positions in the plot are fractions from 0 to 1,
 * converted from Hz and dB for drawing and back again for the pointer.
 */
import { type KeyboardEvent, type MouseEvent, type PointerEvent, useMemo, useRef } from 'react';
import { clamp } from '../../shared/clamp.ts';
import css from './eq-curve.module.css';
import { acrossOf, type CurveBand, downOf, eqResponse, hertzAcross } from './eq-response.ts';
import { holdPointer, type Press } from './hold-pointer.ts';
import { wheelStep } from './knob-scale.ts';
import { Plot } from './plot.tsx';
import { useWheel } from './wheel.ts';

type Place = Pick<CurveBand, 'frequency' | 'gain'>;

type EqCurveProps = {
  readonly bands: readonly CurveBand[];
  readonly selected: number;
  /** The line is flat; the handles stay. */
  readonly bypass?: boolean;
  /** Hz of a high-pass before the bands, which has no handle. */
  readonly hpf?: number;
  readonly onSelect: (index: number) => void;
  /**
   * Dragging and the arrow keys send frequency and gain together, the wheel sends only `q`; the
   * receiver has to merge the change into the band.
   */
  readonly onBand: (index: number, change: Partial<Pick<CurveBand, 'frequency' | 'gain' | 'q'>>) => void;
  readonly onAdd: (place: Place) => void;
};

/**
 * Six tints go round: index 6 gets `--tint-1` again, like index 0.
 */
export const eqBandColor = (index: number): string => `var(--tint-${(index % 6) + 1})`;

const columns = [60, 100, 250, 1000, 4000, 10_000].map((hertz) => ({
  at: acrossOf(hertz),
  label: hertz < 1000 ? `${hertz}` : `${hertz / 1000}k`,
}));
const rows = [-18, -12, -6, 0, 6, 12, 18].map((decibels) => ({ at: downOf(decibels), label: `${decibels} dB` }));
const qScale = { min: 0.1, max: 24, step: 0.01, logarithmic: true };

/**
 * Rounds to whole Hz and tenths of a dB, then limits to 20–20,000 Hz and ±24 dB, so a pointer far
 * outside the plot still gives a usable place.
 */
const within = (frequency: number, gain: number): Place => ({
  frequency: clamp(Math.round(frequency), 20, 20_000),
  gain: clamp(Math.round(gain * 10) / 10, -24, 24),
});

/**
 * The inverse of `acrossOf` and `downOf`: the middle of the plot gives 20 × 1000^0.5, rounded to
 * 632 Hz, and 24 - 48 × 0.5 = 0 dB.
 */
function placeOf({ clientX, clientY }: Omit<Press, 'pointerId'>, plot: Element): Place {
  const { left, top, width, height } = plot.getBoundingClientRect();
  return within(hertzAcross((clientX - left) / width), 24 - (48 * (clientY - top)) / height);
}

/**
 * A string such as "0" on a handle, undefined anywhere else in the plot.
 */
const bandAt = (target: EventTarget | null) => (target as HTMLElement | null)?.dataset.band;

/** An equaliser's response, with a handle for each band: drag it, scroll for its Q, double-click for another. */
export function EqCurve(props: EqCurveProps) {
  const { bands, selected, bypass, hpf = 0, onSelect, onBand, onAdd } = props;
  // A drag outlives the drawing in which it began.
  const latest = useRef(props);
  latest.current = props;
  const line = useMemo(() => {
    // With `hpf` at 0 the cut is disabled and `eqResponse` skips it. Bypass leaves out the cut as
    // well as the bands, so each point is 0 dB, at 0.5 of the height.
    const cut = { enabled: hpf > 0, type: 'highpass', frequency: hpf, gain: 0, q: 0.7 } as const;
    return Array.from(eqResponse(bypass ? [] : [cut, ...bands], 320), downOf);
  }, [bands, bypass, hpf]);

  const wheel = useWheel(({ deltaY, shiftKey, target }) => {
    // Over a handle the wheel means that band, elsewhere the selected one; a missing or disabled
    // band changes nothing.
    const index = Number(bandAt(target) ?? selected);
    const band = bands[index];
    if (!band?.enabled) return false;
    onSelect(index);
    onBand(index, { q: wheelStep(qScale, band.q, deltaY, shiftKey) });
    return true;
  });

  const add = (click: MouseEvent): void => {
    // A double-click on a handle must not stack another band on top of it.
    if (bandAt(click.target) === undefined) onAdd(placeOf(click, click.currentTarget));
  };

  // `frequency` and `gain` are those at the moment of the press, which is what Escape brings back.
  const grab = (press: PointerEvent<HTMLElement>, index: number, { frequency, gain }: Place): void => {
    const plot = press.currentTarget.parentElement;
    if (press.button !== 0 || !plot) return;
    onSelect(index);
    holdPointer(press.currentTarget, press, {
      // `holdPointer` reports no movement under 3 pixels, so a plain click selects without
      // shifting the band.
      move: (pointer) => latest.current.onBand(index, placeOf(pointer, plot)),
      giveBack: () => latest.current.onBand(index, { frequency, gain }),
    });
  };

  const nudge = (event: KeyboardEvent, index: number, { frequency, gain }: Place): void => {
    const place = {
      ArrowUp: within(frequency, gain + 0.5),
      ArrowDown: within(frequency, gain - 0.5),
      ArrowRight: within(frequency * 1.03, gain),
      ArrowLeft: within(frequency / 1.03, gain),
    }[event.key];
    if (!place) return;
    event.preventDefault();
    onBand(index, place);
  };

  return (
    <Plot
      ref={wheel}
      role="group"
      aria-label="EQ response"
      style={{ flex: '1 1 260px', minHeight: 180 }}
      {...{ line, columns, rows }}
      floor={0.5}
      onDoubleClick={add}
    >
      {bands.map(
        (band, index) =>
          band.enabled && (
            <button
              // biome-ignore lint/suspicious/noArrayIndexKey: a band is its number
              key={index}
              type="button"
              aria-label={`EQ band ${index + 1}`}
              aria-pressed={index === selected}
              className={css.handle}
              style={{
                left: `${100 * clamp(acrossOf(band.frequency), 0, 1)}%`,
                top: `${100 * clamp(downOf(band.gain), 0, 1)}%`,
                color: eqBandColor(index),
              }}
              onClick={() => onSelect(index)}
              onPointerDown={(press) => grab(press, index, band)}
              onKeyDown={(event) => nudge(event, index, band)}
              data-band={index}
            />
          ),
      )}
    </Plot>
  );
}
