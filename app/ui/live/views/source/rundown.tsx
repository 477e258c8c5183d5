/*
 * Lists the active playlist's cues and lets the operator select, edit or delete one. A single
 * click selects; a double click, or the pencil, goes on to quick edit and asks for the caret
 * there. A row reads its own Preview and on-air marks from the state, so the list passes it
 * nothing but the cue.
 */
import { MonitorCheck, Pencil, Trash2 } from 'lucide-react';
import type { MouseEvent } from 'react';
import { EmptyState, List, ListRow, withDeleteConfirmation } from '../../../kit/index.ts';
import { useInSight } from '../../../kit/use-in-sight.ts';
import type { Cue } from '../../../queue/model/cue.ts';
import { activeCues, selectedCue } from '../../../queue/model/playlists.ts';
import { removeCueFromPlaylist } from '../../../queue/operations/cues.ts';
import { openQuickEdit } from '../../../queue/operations/quick-edit.ts';
import { selectCue } from '../../../queue/operations/select-cue.ts';
import { useAskForCaret } from '../../../shell/views/use-keyboard.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { cueDeletion } from '../../model/cue-deletion.ts';
import css from '../parts.module.css';
import { CUE_WORDS } from '../quick-edit/cue-form.tsx';
import { RowAction } from '../row-action.tsx';
import { useLiveMenus } from '../use-live-menus.ts';

/** The running order. A click brings a cue into Preview. */
export function Rundown() {
  const cues = useSelected(({ queue }) => activeCues(queue));
  return (
    <div className={css.scrolls}>
      {cues.length === 0 ? (
        <EmptyState title="No cues yet">Open another playlist, or add cues to this one from the library.</EmptyState>
      ) : (
        <List>
          {cues.map((cue) => (
            <CueRow key={cue.id} cue={cue} />
          ))}
        </List>
      )}
    </div>
  );
}

function CueRow({ cue }: { readonly cue: Cue }) {
  const shell = useShell();
  const askForCaret = useAskForCaret(CUE_WORDS);
  const { openCueMenu } = useLiveMenus();
  const ready = useSelected(({ queue }) => selectedCue(queue).id === cue.id);
  const live = useSelected(({ program }) => program.liveCue.id === cue.id);
  const select = () => shell.run(selectCue, cue);
  const edit = () => {
    // Goes first because quick edit is opened without a cue id. After a double click the first
    // click has usually made the cue ready, and selecting it again is skipped; the pencil can be
    // pressed on a row that is not ready.
    if (!ready) select();
    shell.run(openQuickEdit, { type: 'cue' });
    askForCaret();
  };
  // `detail` counts the clicks in a row. A double click arrives as 1 and then 2, so it selects and
  // then edits; a click made with the keyboard has 0, selects, and leaves the focus where it is.
  const click = ({ detail: clicks, currentTarget }: MouseEvent<HTMLElement>) => {
    // Left with the focus, the row would go on showing its actions while keys move Preview elsewhere.
    if (clicks > 0) currentTarget.blur();
    if (clicks > 1) edit();
    else select();
  };
  // Wrapped at the moment of the click, so `cueDeletion` sees the state of that moment rather than
  // of the last render; the wrapped handler is then called with the same event.
  const remove = (event: MouseEvent<HTMLElement>) =>
    withDeleteConfirmation(() => shell.run(removeCueFromPlaylist, cue.id), cueDeletion(shell.state, cue))(event);
  return (
    <ListRow
      ref={useInSight<HTMLButtonElement>(ready)}
      wholeTitle
      code={cue.label}
      title={cue.title}
      detail={cue.reference}
      color={cue.accent}
      aria-current={ready || undefined}
      onAir={live && ready ? 'both' : live ? 'live' : ready ? 'ready' : undefined}
      onClick={click}
      onContextMenu={(event) => openCueMenu(event, cue)}
      actions={
        <>
          <RowAction icon={MonitorCheck} verb="Select" name={`Select ${cue.title}`} onClick={select} />
          <RowAction icon={Pencil} verb="Edit" name={`Edit ${cue.title}`} onClick={edit} />
          <RowAction icon={Trash2} verb="Delete" name={`Delete ${cue.title}`} onClick={remove} />
        </>
      }
    />
  );
}
