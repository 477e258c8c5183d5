import { type KeyboardEvent, type ReactNode, useState } from 'react';
import { Button, Notice } from '../../kit/index.ts';
import { ownUndoProps, undoShortcut } from '../../shell/engine/undo-keys.ts';
import { Boundary } from '../../shell/views/boundary.tsx';
import { ConsoleFooter, ConsoleHeader } from './console-header.tsx';
import { LightingDialogs } from './dialogs/lighting-dialogs.tsx';
import css from './lighting.module.css';
import { MastersBar } from './masters-bar.tsx';
import { Sections } from './section-content.tsx';
import { useConsole, useDesk } from './use-desk.ts';

export default function LightingWorkspace() {
  return (
    <LightingErrorBoundary>
      <Frame>
        <LightingDialogs>
          <ConsoleHeader />
          <Sections />
          <MastersBar />
          <ConsoleFooter />
        </LightingDialogs>
      </Frame>
    </LightingErrorBoundary>
  );
}

/** A fader that a MIDI controller was taught belongs to the section and the lights of that moment. */
function Frame({ children }: { readonly children: ReactNode }) {
  const desk = useConsole();
  const scope = useDesk(({ workspace }) => `lighting:${workspace.section}:${workspace.selected.toSorted().join()}`);
  const press = (event: KeyboardEvent): void => {
    const wanted = undoShortcut(event.nativeEvent);
    if (!wanted) return;
    event.preventDefault();
    (wanted === 'undo' ? desk.undoShow : desk.redoShow)();
  };
  return (
    <section
      aria-label="Lighting Control"
      className={css.workspace}
      data-midi-scope={scope}
      onKeyDown={press}
      {...ownUndoProps('lighting')}
    >
      {children}
    </section>
  );
}

function LightingErrorBoundary({ children }: { readonly children: ReactNode }) {
  const desk = useConsole();
  const [attempt, setAttempt] = useState(0);
  const retry = () => {
    desk.restart();
    setAttempt(attempt + 1);
  };
  const fallback = (
    <section className={css.workspace}>
      <h2 className={css.title}>Lighting workspace unavailable</h2>
      <Notice tone="error" action={<Button onClick={retry}>Retry lighting</Button>}>
        Lighting has stopped. Other workspaces remain available.
      </Notice>
      <p className={css.note}>What is on stage stays there until you retry.</p>
    </section>
  );
  return (
    <Boundary key={attempt} name="Lighting" fallback={fallback}>
      {children}
    </Boundary>
  );
}
