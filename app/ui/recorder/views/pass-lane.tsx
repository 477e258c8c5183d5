import { type MouseEvent, memo } from 'react';
import type { TakePeak } from '../../../shared/take-peaks.ts';
import { runAfterDeleteConfirmation } from '../../kit/index.ts';
import type { LoopPass } from '../model/loop-passes.ts';
import type { WaveformTrack } from '../model/take-waveform.ts';
import { WAVEFORM_HEIGHT, waveformPath } from '../model/timeline.ts';
import { useClipMenu } from './clip-menu.ts';
import css from './take-timeline.module.css';
import type { Session } from './use-session.ts';
import type { Sight } from './use-sight.ts';

/** Pixels from one pass of a track down to the next. */
export const PASS_PITCH = 74;

export type LanePass = Pick<LoopPass, 'index' | 'start' | 'frames'>;

type Props = {
  readonly session: Session;
  readonly track: WaveformTrack;
  /** As the mixer calls it now. */
  readonly name: string;
  readonly passes: readonly LanePass[];
  readonly chosen: number | undefined;
  readonly muted: boolean;
  readonly pixelsPerFrame: number;
  readonly sight: Sight;
};

/** A track's passes, one below the other. A plain take is one pass. */
export function PassLane({ session, track, name, passes, chosen, muted, pixelsPerFrame, sight }: Props) {
  const { panel, playback, recording, busy } = session;
  const { id, peaks } = track;
  const openClipMenu = useClipMenu();

  function openTakeMenu(click: MouseEvent<HTMLElement>, index: number): void {
    const page = click.currentTarget.ownerDocument;
    const field = click.currentTarget
      .closest('[data-recorder-row]')
      ?.querySelector<HTMLInputElement>('input[data-track-name]:not([readonly])');
    const disabled = recording || busy || !playback.take;
    const rename = () => {
      field?.focus();
      field?.select();
    };
    const hide = () => panel.hidePass(id, index);
    openClipMenu(click, [
      { label: 'Use this take', disabled, run: () => playback.selectTake(id, index) },
      { label: 'Loop recorded clip', disabled, run: () => panel.loopWholeTake() },
      {
        label: muted ? 'Unmute recorded track' : 'Mute recorded track',
        disabled,
        run: () => playback.edit(id, { muted: !muted }),
      },
      // The menu gives the focus back first.
      {
        label: 'Rename track',
        disabled: recording || !field,
        run: () => page.defaultView?.requestAnimationFrame(rename),
      },
      {
        label: 'Delete recorded clip…',
        disabled,
        run: () => runAfterDeleteConfirmation(hide, 'Delete recorded clip (original WAV is kept)', page),
      },
    ]);
  }

  const first = Math.max(0, Math.floor(sight.down.start / PASS_PITCH));
  const top = passes.length === 1 ? 14 : 4;
  return (
    <div className={css.lane}>
      {passes.slice(first, Math.ceil(sight.down.end / PASS_PITCH)).map(({ index, start, frames }, at) => (
        <button
          key={index}
          type="button"
          aria-label={`${name} take ${index + 1}`}
          aria-pressed={index === chosen}
          className={css.pass}
          data-silent={muted || index !== chosen || undefined}
          style={{ top: top + (first + at) * PASS_PITCH, width: Math.max(8, frames * pixelsPerFrame) }}
          // A click on what plays already must not give the live inputs back.
          onClick={() => recording || index === chosen || playback.selectTake(id, index)}
          onContextMenu={(click) => openTakeMenu(click, index)}
        >
          <span className={css.passName}>
            Take {index + 1} · {name}
            {muted && ' · muted'}
          </span>
          <Waveform
            peaks={peaks}
            start={start}
            frames={frames}
            pixelsPerFrame={pixelsPerFrame}
            from={sight.across.start}
            to={sight.across.end}
          />
        </button>
      ))}
    </div>
  );
}

type WaveformProps = Omit<LanePass, 'index'> & {
  /** They grow in place, and `frames` with them. */
  readonly peaks: readonly TakePeak[];
  readonly pixelsPerFrame: number;
  /** The pixels that are drawn. */
  readonly from: number;
  readonly to: number;
};

const Waveform = memo(function Waveform({ peaks, start, frames, pixelsPerFrame, from, to }: WaveformProps) {
  return (
    <svg aria-hidden className={css.waveform} style={{ left: from }} width={to - from} height={WAVEFORM_HEIGHT}>
      <path d={waveformPath(peaks, { start, frames }, pixelsPerFrame, { start: from, end: to })} />
    </svg>
  );
});
