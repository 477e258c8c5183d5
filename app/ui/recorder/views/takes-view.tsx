import { type KeyboardEvent, useRef } from 'react';
import { remembered, steady } from '../../../shared/keep.ts';
import { elementOf } from '../../shell/engine/controls.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { pressesControl } from '../engine/forward-keys.ts';
import { recorderKeyAction } from '../engine/recorder-keys.ts';
import { isTypingTarget } from '../engine/typing-target.ts';
import { recorderChannels } from '../model/recorder-form.ts';
import { SessionBar, SessionTools } from './session-bars.tsx';
import { TakeTimeline } from './take-timeline.tsx';
import { SessionNotices, SessionStatus, TakeTransport } from './take-transport.tsx';
import css from './takes-view.module.css';
import { useSession } from './use-session.ts';

const channelsOf = remembered(steady(recorderChannels));

export function TakesView() {
  const session = useSession();
  const channels = useSelected(({ mixer }) => channelsOf(mixer));
  const scroller = useRef<HTMLElement>(null);

  const handleRecorderKeys = (press: KeyboardEvent) => {
    if (press.ctrlKey || press.metaKey || press.altKey || isTypingTarget(elementOf(press.target))) return;
    if (pressesControl(press.nativeEvent)) return;
    const action = recorderKeyAction(session.panel, press.nativeEvent);
    if (!action) return;
    // Also when it does nothing now: the production would take the key, and a cue with it.
    press.preventDefault();
    press.stopPropagation();
    if (!session.busy && !press.repeat) action();
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys of the transport, wherever the focus is in it
    <div className={css.takes} data-takes tabIndex={-1} onKeyDown={handleRecorderKeys}>
      <div className={css.bar}>
        <SessionBar session={session} channels={channels} />
        <SessionTools session={session} channels={channels} />
      </div>
      <TakeTimeline session={session} channels={channels} scroller={scroller} />
      <div className={css.foot}>
        <SessionNotices session={session} />
        <TakeTransport session={session} channels={channels} onStart={() => scroller.current?.scrollTo({ left: 0 })} />
      </div>
      <SessionStatus session={session} />
    </div>
  );
}
