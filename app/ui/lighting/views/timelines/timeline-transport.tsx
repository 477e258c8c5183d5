import { ChevronFirst, ChevronLast, type LucideIcon, Play, Square, StepBack, StepForward } from 'lucide-react';
import type { LightingCueList } from '../../../../shared/lighting/collections.ts';
import { formatClockMs } from '../../../../shared/lighting/durations.ts';
import { CheckBox, Icon, Row } from '../../../kit/index.ts';
import type { Signal } from '../../../shell/signal.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { timelineLengthMs } from '../../engine/playback/playheads.ts';
import { stageControl } from '../../engine/playback/stage-actions.ts';
import { StageButton } from '../playback/stage-button.tsx';
import { useControls, useStage } from '../playback/use-playback.ts';
import css from './timelines.module.css';

/** A list that waits isn't always the one that GO plays: its own Play steps it all the same. */
export const useTimelineStatus = ({ id, cues: { length } }: LightingCueList) =>
  useStage(({ playback, forms }) => {
    if (playback?.listId !== id) return 'Ready';
    if (playback.followRemaining !== null) return playback.paused ? 'Paused' : 'Playing';
    if (playback.cueIndex === length - 1) return 'Complete / final look held';
    return forms.get().listId === id ? 'Waiting for GO' : 'Waiting for Play';
  });

const seekers = {
  toStart: ['return to start', ChevronFirst],
  previous: ['previous scene', StepBack],
  next: ['next scene', StepForward],
  toEnd: ['go to end', ChevronLast],
} as const satisfies Record<string, readonly [words: string, icon: LucideIcon]>;

export function TimelineTransport({ list }: { readonly list: LightingCueList }) {
  const controls = useControls();
  const { id, name, loop = false } = list;
  const status = useTimelineStatus(list);
  const looping = stageControl('loop', list);
  const seeker = (does: keyof typeof seekers) => {
    const [words, icon] = seekers[does];
    return (
      <StageButton does={does} to={list} icon aria-label={`${name} ${words}`} title={words}>
        <Icon of={icon} />
      </StageButton>
    );
  };
  return (
    <Row wrap data-context-actions>
      {seeker('toStart')}
      {seeker('previous')}
      <StageButton does="play" to={list} tone="primary" aria-label={`${name} play`}>
        <Icon of={Play} />
        Play
      </StageButton>
      <StageButton does="pauseTimeline" to={list} aria-label={`${name} pause or resume`} style={{ width: 76 }}>
        {status === 'Paused' ? 'Resume' : 'Pause'}
      </StageButton>
      <StageButton does="stop" to={list} aria-label={`${name} stop`}>
        <Icon of={Square} />
        Stop
      </StageButton>
      {seeker('next')}
      {seeker('toEnd')}
      <CheckBox
        data-midi-learn="true"
        data-midi-id={looping.id}
        label="Loop"
        aria-label={looping.label}
        checked={loop}
        style={{ marginInline: '8px auto' }}
        onChange={() => looping.run(controls)}
      />
      <PlayheadTime name={name} position={controls.playheads.of(id)} total={timelineLengthMs(list)} />
    </Row>
  );
}

type PlayheadTimeProps = { readonly name: string; readonly position: Signal<number>; readonly total: number };

function PlayheadTime({ name, position, total }: PlayheadTimeProps) {
  return (
    <span role="timer" aria-label={`${name} playhead time`} className={css.time}>
      {formatClockMs(Math.min(total, useSignal(position)))} / {formatClockMs(total)}
    </span>
  );
}
