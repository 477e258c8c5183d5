/*
 * Shows a guest the running call: where they stand, their own picture, and the sound that comes
 * back. Everything drawn comes from the caller's sight, and the two buttons only call the caller,
 * so a press shows once the sight has changed. The returned stream plays through a hidden, unmuted
 * video.
 */
import { Mic, MicOff, PhoneOff } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../../../../kit/button.tsx';
import { Icon } from '../../../../kit/icon.tsx';
import { keepScreenAwake } from '../../../../outputs/engine/hold-screen.ts';
import type { Caller, CallerSight, Presence } from '../../../engine/guests/caller.ts';
import { GuestVideo } from '../guest-video.tsx';
import css from './call-view.module.css';

/**
 * Keyed by every Presence, so a new one doesn't compile until it has a title and words.
 */
const presences: Readonly<Record<Presence, readonly [title: string, words: string]>> = {
  waiting: ['Waiting for the host', 'Keep this page open. Headphones keep echoes away.'],
  connecting: ['Connecting', 'The host is calling you.'],
  backstage: ['Backstage', 'The host sees and hears you. The audience doesn’t.'],
  live: ['On air', 'You are before the audience now.'],
  offline: ['No connection', 'Trying to reach the host again.'],
};

type CallViewProps = {
  readonly caller: Caller;
  /**
   * Only the sights whose standing is a Presence fit here; the absences are drawn by the page
   * around this view.
   */
  readonly sight: Extract<CallerSight, { standing: Presence }>;
  readonly name: string;
};

export function CallView({ caller, sight: { standing, own, heard, muted }, name }: CallViewProps) {
  // The empty list ties this to the view's mounting, and what the call returns is React's cleanup
  // when the call view goes.
  useEffect(() => keepScreenAwake(window), []);
  const [title, words] = presences[standing];
  return (
    <main className={css.call} data-standing={standing}>
      <header aria-live="assertive">
        <h1>{title}</h1>
        <p>{words}</p>
      </header>
      <div className={css.mirror}>
        {own.getVideoTracks().length > 0 ? <GuestVideo stream={own} /> : <p>Camera off</p>}
        <span>{muted ? `${name} · muted` : name}</span>
      </div>
      {heard && <GuestVideo stream={heard} muted={false} />}
      <footer>
        <Button tone="mute" size="large" pressed={muted} onClick={() => caller.setMuted(!muted)}>
          <Icon of={muted ? MicOff : Mic} />
          Mute
        </Button>
        <Button size="large" onClick={() => caller.leave()}>
          <Icon of={PhoneOff} />
          Leave
        </Button>
      </footer>
    </main>
  );
}
