import type { KeyboardEvent, PointerEvent } from 'react';
import { Playhead, TimeMark } from '../../../kit/index.ts';
import type { Shell } from '../../../shell/shell.ts';
import { useShell } from '../../../shell/views/use-shell.ts';
import { inSeconds } from '../../model/timeline.ts';
import { jumpPlayhead, nudgePlayhead } from '../../operations/playhead.ts';
import { useCarriage, usePlayhead } from '../use-playhead.ts';
import css from './timeline.module.css';

const timelineRulerKeys: Readonly<Record<string, (shell: Shell) => void>> = {
  ArrowLeft: (shell) => shell.run(nudgePlayhead, -1),
  ArrowRight: (shell) => shell.run(nudgePlayhead, 1),
  Home: (shell) => shell.run(jumpPlayhead, 'start'),
  End: (shell) => shell.run(jumpPlayhead, 'end'),
};

const marks = [0, 1, 2, 3, 4, 5, 6];

type RulerProps = { readonly extent: number; readonly onPress: (press: PointerEvent<HTMLElement>) => void };

export function Ruler({ extent, onPress }: RulerProps) {
  const shell = useShell();
  const time = usePlayhead();
  const pressKey = (event: KeyboardEvent): void => {
    const action = timelineRulerKeys[event.key];
    if (!action) return;
    event.preventDefault();
    action(shell);
  };
  return (
    <div className={css.ruler}>
      <span className={css.corner}>Layers, back to front</span>
      <div
        role="slider"
        tabIndex={0}
        aria-label="Timeline playhead"
        aria-valuemin={0}
        aria-valuemax={extent}
        aria-valuenow={time}
        title="Drag to scrub; Shift snaps"
        className={css.scale}
        data-lane
        onPointerDown={onPress}
        onKeyDown={pressKey}
      >
        {marks.map((mark) => {
          const seconds = Math.round((extent / 6) * mark);
          return (
            <TimeMark key={mark} at={`${Math.min(100, (100 * seconds) / extent)}%`} last={mark === marks.length - 1}>
              {seconds}s
            </TimeMark>
          );
        })}
        <div ref={useCarriage(extent)} className={css.carriage}>
          <Playhead />
          <span className={css.marker}>{inSeconds(time)}</span>
        </div>
      </div>
    </div>
  );
}

export function PlayheadLine({ extent }: { readonly extent: number }) {
  return (
    <div ref={useCarriage(extent)} className={css.line}>
      <Playhead />
    </div>
  );
}
