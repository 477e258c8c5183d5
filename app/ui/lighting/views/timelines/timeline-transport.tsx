import { ChevronFirst, ChevronLast, type LucideIcon, Play, Square, StepBack, StepForward } from 'lucide-react';
import type { LightingCueList } from '../../../../shared/lighting/collections.ts';
import { layoutCueTimeline } from '../../../../shared/lighting/cue-timeline.ts';
import { formatClockMs } from '../../../../shared/lighting/durations.ts';
import { Button, CheckBox, Icon, Row } from '../../../kit/index.ts';
import type { Signal } from '../../../shell/signal.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import type { Playheads } from '../../engine/playback/playheads.ts';
import { changeCueList } from '../../model/playback/cue-edits.ts';
import { useEngineEnabled } from '../playback/use-playback.ts';
import { useConsole, useReport } from '../use-desk.ts';
import css from './timelines.module.css';

export const useTimelineStatus = ({ id: listId, cues: { length } }: LightingCueList) =>
  useReport((report) => {
    if (report?.listId !== listId) return 'Ready';
    if (report.playback.followRemaining === null)
      return report.cueIndex < length - 1 ? 'Waiting for GO' : 'Complete / final look held';
    return report.paused ? 'Paused' : 'Playing';
  });

export function TimelineTransport({
  list,
  playheads,
}: {
  readonly list: LightingCueList;
  readonly playheads: Playheads;
}) {
  const desk = useConsole();
  const enabled = useEngineEnabled();
  const { id, name, loop = false } = list;
  const status = useTimelineStatus(list);
  const layout = layoutCueTimeline(list);
  const total = layout.at(-1)?.end ?? 0;
  const position = playheads.of(id);
  const learnable = (control: string) => ({
    'data-midi-learn': 'true',
    'data-midi-id': `lighting-timeline-${control}-${id}`,
  });
  const seeker = (words: string, icon: LucideIcon, target: (from: number) => number) => (
    <Button
      icon
      aria-label={`${name} ${words}`}
      title={words}
      disabled={total === 0}
      onClick={() => playheads.seek(list, target(Math.min(total, position.get())))}
    >
      <Icon of={icon} />
    </Button>
  );
  return (
    <Row wrap data-context-actions>
      {seeker('return to start', ChevronFirst, () => 0)}
      {seeker('previous scene', StepBack, (from) => layout.findLast(({ start }) => start < from - 1)?.start ?? 0)}
      <Button
        {...learnable('play')}
        tone="primary"
        aria-label={`${name} play`}
        disabled={!enabled || total === 0}
        onClick={() => playheads.play(list)}
      >
        <Icon of={Play} />
        Play
      </Button>
      <Button
        {...learnable('pause')}
        aria-label={`${name} pause or resume`}
        disabled={status !== 'Playing' && status !== 'Paused'}
        style={{ width: 76 }}
        onClick={() => desk.sendPlayback({ type: 'pause' })}
      >
        {status === 'Paused' ? 'Resume' : 'Pause'}
      </Button>
      <Button
        {...learnable('stop')}
        aria-label={`${name} stop`}
        disabled={status === 'Ready'}
        onClick={() => playheads.stop(list)}
      >
        <Icon of={Square} />
        Stop
      </Button>
      {seeker('next scene', StepForward, (from) => layout.find(({ start }) => start > from + 1)?.start ?? total)}
      {seeker('go to end', ChevronLast, () => total)}
      <CheckBox
        {...learnable('loop')}
        label="Loop"
        aria-label={`${name} loop timeline`}
        checked={loop}
        style={{ marginInline: '8px auto' }}
        onChange={({ target }) => desk.saveLightingLibrary(changeCueList(desk.show, id, { loop: target.checked }))}
      />
      <PlayheadTime name={name} position={position} total={total} />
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
