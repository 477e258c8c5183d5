import { type ReactNode, useEffect, useState } from 'react';
import { Button, Spinner } from '../../kit/index.ts';
import { lazyView } from '../../kit/lazy-view.ts';
import { Loading } from '../../kit/loading.tsx';
import { AudioToolWindow } from '../../shell/views/audio-tool-window.tsx';
import type { ChainDeskProps } from './chain-desk.tsx';

const ChainDesk = lazyView(() => import('./chain-desk.tsx'));

type TrackEffectsButtonProps = {
  readonly label: string;
  /** By which other views ask for its window. */
  readonly trackId?: string;
  /** Some effect of the track is at work. */
  readonly isLit?: boolean;
  /** What its window holds. */
  readonly children: ReactNode;
};

export function TrackEffectsButton({ label, trackId, isLit, children }: TrackEffectsButtonProps) {
  const [isOpen, setOpen] = useState(false);

  useEffect(() => {
    if (trackId === undefined) return;
    const hear = (event: Event) => 'detail' in event && event.detail === trackId && setOpen(true);
    window.addEventListener('corvellan-open-track-effects', hear);
    return () => window.removeEventListener('corvellan-open-track-effects', hear);
  }, [trackId]);

  return (
    <>
      <Button
        aria-label={`${label} effects`}
        aria-expanded={isOpen}
        title="Open effect chain"
        style={isLit ? { color: 'var(--accent)' } : undefined}
        onClick={() => setOpen(true)}
      >
        ƒx
      </Button>
      {isOpen && (
        <AudioToolWindow
          kind="fx"
          title={`${label} — Effects`}
          width={1100}
          height={760}
          onClose={() => setOpen(false)}
        >
          <Loading fallback={<Spinner>Opening effects…</Spinner>}>{children}</Loading>
        </AudioToolWindow>
      )}
    </>
  );
}

/** "ƒx" with all that is behind it, for a strip that has only inserts. */
export function TrackEffects(props: ChainDeskProps) {
  return (
    <TrackEffectsButton label={props.label}>
      <ChainDesk {...props} />
    </TrackEffectsButton>
  );
}
