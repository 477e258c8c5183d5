/*
 * Shows the current venue's room plan in a panel, with the tools that change its screens. The
 * tools change nothing themselves: each hands an operation and its arguments to venues.edit, and
 * the new state comes back through useVenue. Below the plan stand the desk's latest message and
 * the findings that have no room on the tiles.
 */
import { Plus, Trash2, Undo2 } from 'lucide-react';
import { Button, Icon, Panel, StatusLine, withDeleteConfirmation } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { screensDesk } from '../engine/screens-desk.ts';
import { canUndoLayoutChange } from '../model/layouts.ts';
import { facings, MOST_SCREENS } from '../model/venue.ts';
import { addScreen, removeScreen, undoLayoutChange } from '../operations/edit-layouts.ts';
import css from './plan-panel.module.css';
import { RehearsalBar } from './rehearsal-bar.tsx';
import { RoomPlan } from './room-plan.tsx';
import { useFindings, useVenue } from './use-screens.ts';

export function PlanPanel() {
  const { venue } = useVenue();
  return (
    <Panel overline="Room plan" title={venue.name} tools={<PlanTools />}>
      <RehearsalBar />
      <RoomPlan />
      <Findings />
    </Panel>
  );
}

/**
 * A venue keeps between one and MOST_SCREENS screens, and the disabled states hold both ends: at
 * one screen removal is off, at the maximum every add button is. Removal asks first and has no
 * handler while no screen is selected. Undo follows the layout history instead of the editable
 * flag.
 */
function PlanTools() {
  const { venues, layouts, venue, selected, editable } = useVenue();
  const { length } = venue.screens;
  return (
    <>
      {facings.map((facing) => (
        <Button
          key={facing}
          disabled={!editable || length >= MOST_SCREENS}
          onClick={() => venues.edit(addScreen, facing)}
        >
          <Icon of={Plus} />
          Add {facing} screen
        </Button>
      ))}
      <Button
        icon
        aria-label="Remove selected screen"
        title="Remove selected screen"
        disabled={!editable || length <= 1}
        onClick={
          selected && withDeleteConfirmation(() => venues.edit(removeScreen, selected.id), `Remove ${selected.name}`)
        }
      >
        <Icon of={Trash2} />
      </Button>
      <Button
        icon
        aria-label="Undo layout change"
        title="Undo layout change"
        disabled={!canUndoLayoutChange(layouts)}
        onClick={() => venues.edit(undoLayoutChange)}
      >
        <Icon of={Undo2} />
      </Button>
    </>
  );
}

/** As high with nothing to say as with much: the plan above it keeps its size under the pointer. */
function Findings() {
  // Findings pair with venue.screens by index, so both lists must keep the same order. The first
  // issue is skipped because the tile already shows it: issues a, b, c read here as "b; c", and a
  // screen with one issue gets no line.
  const { venue } = useVenue();
  const findings = useFindings();
  const { message } = useEngine(screensDesk);
  return (
    <div className={css.findings}>
      <StatusLine of={message} />
      <ul aria-label="Screen readiness">
        {findings.map(
          ({ screenId, issues: [, ...further] }, index) =>
            further.length > 0 && (
              <li key={screenId}>
                <b>{venue.screens[index]?.name}:</b> {further.join('; ')}
              </li>
            ),
        )}
      </ul>
    </div>
  );
}
