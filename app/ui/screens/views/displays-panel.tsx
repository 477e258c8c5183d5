/*
 * Shows the display controls of the Screens workspace, with one set for virtual and another for
 * physical displays. The mode lives in the state of the desk's `displays`, which all three
 * components read, so choosing a mode there swaps the controls. Virtual assignment is an edit of
 * the venue; physical displays have to be detected first, and then identified or opened for the
 * selected screen.
 */
import { useTransition } from 'react';
import { Button, CheckBox, Choice, Panel } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { screensDesk } from '../engine/screens-desk.ts';
import { assignVirtualDisplays } from '../operations/edit-layouts.ts';
import css from './screens-workspace.module.css';
import { useReadiness, useVenue } from './use-screens.ts';

export function DisplaysPanel() {
  const { displays } = useEngine(screensDesk);
  const { mode } = useSignal(displays.state);
  return (
    <Panel title="Displays">
      <Choice
        label="Display mode"
        of={{ virtual: 'Virtual displays', physical: 'Physical displays' }}
        value={mode}
        onValue={(mode) => displays.chooseMode(mode)}
      />
      {mode === 'virtual' ? <VirtualDisplays /> : <PhysicalDisplays />}
    </Panel>
  );
}

function VirtualDisplays() {
  const { displays } = useEngine(screensDesk);
  // Both boxes write straight to the display state and not to the venue, so ticking them is no
  // layout edit and they work even when the venue isn't editable.
  const { numbered, oneMissing } = useSignal(displays.state);
  const { venues, editable } = useVenue();
  return (
    <>
      <Button disabled={!editable} onClick={() => venues.edit(assignVirtualDisplays)}>
        Assign virtual displays
      </Button>
      <CheckBox
        label="Identify in preview"
        checked={numbered}
        onChange={({ target }) => displays.state.change({ numbered: target.checked })}
      />
      <CheckBox
        label="Simulate display 5 missing"
        checked={oneMissing}
        onChange={({ target }) => displays.state.change({ oneMissing: target.checked })}
      />
      <p className={css.note}>No physical windows opened. Cameras are not acquired.</p>
    </>
  );
}

function PhysicalDisplays() {
  const desk = useEngine(screensDesk);
  const { displays } = desk;
  const { detected, detecting } = useSignal(displays.state);
  // While a rehearsal runs, identifying and opening are both disabled. Detecting displays and
  // closing windows stay available.
  const rehearsing = useSignal(desk.rehearsal.rehearsing);
  const { venue, selected } = useVenue();
  // The position serves twice: it finds the readiness entry, which is listed in screen order, and
  // plus one it gives the number passed to `identify`. The first screen is thus number 1.
  const index = venue.screens.findIndex(({ id }) => id === selected?.id);
  // With nothing selected the index is -1, which finds no entry, so the feed can't be opened.
  const ready = useReadiness()[index]?.status === 'ready-to-open';
  // The selected screen's display must be among the detected ones and must not be the primary one.
  // Before any detection this is undefined, which also keeps the button disabled.
  const identifiable = detected?.some(({ id, primary }) => id === selected?.displayId && !primary);
  // Opening runs as a transition, and its pending flag shows the button as busy.
  const [opening, open] = useTransition();
  return (
    <>
      <Button tone={detected ? 'plain' : 'primary'} disabled={detecting} onClick={() => displays.detect()}>
        {detecting ? 'Detecting displays' : 'Detect physical displays'}
      </Button>
      <Button disabled={rehearsing || !identifiable} onClick={() => selected && displays.identify(selected, index + 1)}>
        Identify selected display
      </Button>
      <Button
        tone="air"
        disabled={rehearsing || !ready}
        busy={opening}
        onClick={() => selected && open(() => desk.openAssignedFeed(selected))}
      >
        Open assigned feed
      </Button>
      <p className={css.note}>
        Opens the assigned existing output feed. Stage widgets remain preview-only. Browser placement and physical
        delivery require operator verification.
      </p>
      <Button onClick={() => displays.closeWindows()}>Close screen windows</Button>
    </>
  );
}
