import { Save } from 'lucide-react';
import type { KeyboardEvent, ReactNode } from 'react';
import { Button, Icon, Notice } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import { ownUndoProps, undoShortcut } from '../../shell/engine/undo-keys.ts';
import { Boundary } from '../../shell/views/boundary.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { screensDesk } from '../engine/screens-desk.ts';
import { DisplaysPanel } from './displays-panel.tsx';
import { LayoutFilesPanel } from './layout-files-panel.tsx';
import { PlanPanel } from './plan-panel.tsx';
import { ScreenPanel } from './screen-panel.tsx';
import css from './screens-workspace.module.css';
import { useVenue } from './use-screens.ts';
import { VenuePanel } from './venue-panel.tsx';

export default function ScreensWorkspace() {
  const { history } = useEngine(screensDesk);
  const press = (event: KeyboardEvent): void => {
    const wanted = undoShortcut(event.nativeEvent);
    if (!wanted) return;
    event.preventDefault();
    void history.undo(wanted === 'redo');
  };
  return (
    <section aria-label="Screens" className={css.workspace} onKeyDown={press} {...ownUndoProps('screens')}>
      <ScreensErrorBoundary>
        <Heading />
        <div className={css.body}>
          <PlanPanel />
          <div className={css.sides}>
            <ScreenPanel />
            <div className={css.setup}>
              <VenuePanel />
              <DisplaysPanel />
              <LayoutFilesPanel />
            </div>
          </div>
        </div>
      </ScreensErrorBoundary>
    </section>
  );
}

function Heading() {
  const { venues, layouts } = useVenue();
  const { mode } = useSignal(useEngine(screensDesk).displays.state);
  return (
    <>
      <header className={css.heading}>
        <h2>Screens</h2>
        <span className={css.scope}>
          {mode === 'virtual' ? 'Simulation only / live routing unchanged' : 'Physical displays / manual open only'}
        </span>
        <span className={names(css.saved, layouts.dirty && css.unsaved)}>
          {layouts.dirty ? 'Unsaved changes' : 'Saved layout'}
        </span>
        <Button
          tone={layouts.dirty ? 'primary' : 'plain'}
          disabled={layouts.storageError !== null}
          onClick={() => venues.save()}
        >
          <Icon of={Save} />
          Save layouts
        </Button>
      </header>
      {layouts.storageError && <Notice tone="error">{layouts.storageError}</Notice>}
    </>
  );
}

function ScreensErrorBoundary({ children }: { readonly children: ReactNode }) {
  const fallback = (
    <>
      <header className={css.heading}>
        <h2>Screens</h2>
      </header>
      <Notice tone="error">
        Screens setup could not be displayed. Unsaved layout edits may not be recoverable. Close any Screens output
        windows before reloading.
      </Notice>
    </>
  );
  return (
    <Boundary name="Screens" fallback={fallback}>
      {children}
    </Boundary>
  );
}
