import { Power } from 'lucide-react';
import type { RemoteCommand } from '../../../../shared/remote-command.ts';
import type { RemoteItem } from '../../../../shared/remote-state.ts';
import { Choice } from '../../../kit/choice.tsx';
import { Icon } from '../../../kit/icon.tsx';
import { Badge, EmptyState } from '../../../kit/signs.tsx';
import { Card, Hint, Keys, Sheet, Strip } from './parts.tsx';
import { Press } from './press.tsx';
import { ThumbFader } from './thumb-fader.tsx';
import { type AreaProps, useSend } from './use-paired.ts';

export function ClockKeys({ command }: { readonly command: (action: 'start' | 'pause' | 'reset') => RemoteCommand }) {
  return (
    <Keys>
      <Press command={command('start')}>Start</Press>
      <Press command={command('pause')}>Pause</Press>
      <Press command={command('reset')}>Reset</Press>
    </Keys>
  );
}

/** Where the layers of a page reach the audience, which the page itself doesn't show. */
export const LayersHint = ({ view }: AreaProps) => (
  <Hint>
    {view.mode === 'layer'
      ? 'A new one, and new words, go on Program with TAKE.'
      : 'These are layers. To show them, choose “Layers” under “Cues”, then TAKE.'}
  </Hint>
);

const runningSign = ({ live }: RemoteItem) => <Badge>{live ? 'Running' : 'Stopped'}</Badge>;

export function TimersPage({ view }: AreaProps) {
  const { timers = [] } = view;
  return (
    <Sheet>
      {timers.length === 0 && <EmptyState title="No timers">Add a timer layer on the computer.</EmptyState>}
      {timers.map((timer) => (
        <Card key={timer.id} title={timer.name} sign={runningSign(timer)}>
          <ClockKeys command={(value) => ({ type: 'layer.timer', id: timer.id, value })} />
        </Card>
      ))}
      {timers.length > 0 && <LayersHint view={view} />}
    </Sheet>
  );
}

export function QuizzesPage({ view }: AreaProps) {
  const { quizzes = [] } = view;
  return (
    <Sheet
      foot={
        <>
          <LayersHint view={view} />
          <Press command={{ type: 'quiz.add' }}>Add Q&A</Press>
        </>
      }
    >
      {quizzes.length === 0 && <EmptyState title="No Q&A yet">Its questions are written on the computer.</EmptyState>}
      {quizzes.map((quiz) => (
        <Quiz key={quiz.id} quiz={quiz} />
      ))}
    </Sheet>
  );
}

function Quiz({ quiz }: { readonly quiz: RemoteItem }) {
  const { id, name, detail, index = 0, count = 1 } = quiz;
  const [isUnderWay, send] = useSend();
  const expected = String(index);
  const control = (value: RemoteCommand<'quiz.control'>['value']) =>
    ({ type: 'quiz.control', id, value, expected }) as const;
  return (
    <Card title={name} sign={runningSign(quiz)}>
      <p>{detail}</p>
      <Choice
        aria-label="Question"
        data-under-way={isUnderWay}
        of={Array.from({ length: count }, (_, place) => [place, `Question ${place + 1} of ${count}`])}
        value={index}
        onValue={(value) => send({ type: 'quiz.select', id, value, expected })}
      />
      <ClockKeys command={control} />
      <Keys>
        <Press command={control('hide')}>Hide answer</Press>
        <Press tone="air" command={control('reveal')}>
          Reveal answer
        </Press>
      </Keys>
      <Keys>
        <Press command={control('previous')}>Previous</Press>
        <Press command={control('next')}>Next</Press>
      </Keys>
    </Card>
  );
}

export function EffectsPage({ view: { effects = [], effectsBypassed } }: AreaProps) {
  return (
    <Sheet
      foot={
        <>
          <Hint>These are Preview’s effects. They go on Program with TAKE.</Hint>
          <Press tone="mute" pressed={effectsBypassed} command={{ type: 'effect.bypass', value: !effectsBypassed }}>
            Bypass all effects
          </Press>
        </>
      }
    >
      {effects.length === 0 && <EmptyState title="No effects">Add master effects on the computer.</EmptyState>}
      {effects.map(({ id, name, value, muted = false }) => (
        <Strip key={id}>
          <ThumbFader label={name} value={value} command={(value) => ({ type: 'effect.amount', id, value })} />
          <Press icon aria-label={`${name} on`} pressed={!muted} command={{ type: 'effect.enabled', id, value: muted }}>
            <Icon of={Power} />
          </Press>
        </Strip>
      ))}
    </Sheet>
  );
}
