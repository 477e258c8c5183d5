/*
 * Shows the active playlist as a panel of cues, with the drawer for playlists above the list.
 * `Rundown` reads the name and the cues from the queue, and a `CueRow` stands for each cue.
 * Clicking a row or its Select button runs the same operation; deleting passes through a
 * confirmation first. Rows read for themselves whether they are selected or on air.
 */
import { MonitorCheck, Trash2 } from 'lucide-react';
import { Button, EmptyState, Icon, List, ListRow, Panel, withDeleteConfirmation } from '../../kit/index.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { activeCues, activePlaylist, selectedCue } from '../../queue/model/playlists.ts';
import { removeCueFromPlaylist } from '../../queue/operations/cues.ts';
import { selectCue } from '../../queue/operations/select-cue.ts';
import { useSelected, useShell } from '../../shell/use-shell.ts';
import css from './live-workspace.module.css';
import { PlaylistDrawer } from './playlist-drawer.tsx';

/** The running order. A click brings a cue into Preview. */
export function Rundown() {
  // The fallback covers a queue with no active playlist, and not an empty name, which `??` lets
  // through.
  const name = useSelected(({ queue }) => activePlaylist(queue)?.name ?? 'Playlist');
  const cues = useSelected(({ queue }) => activeCues(queue));
  return (
    <Panel aria-label="Service rundown" title={name} tools={<span className={css.count}>{`${cues.length} cues`}</span>}>
      <PlaylistDrawer />
      {cues.length === 0 ? (
        <EmptyState title="No cues yet">Open another playlist, or add cues to this one from the library.</EmptyState>
      ) : (
        <List>
          {cues.map((cue) => (
            <CueRow key={cue.id} cue={cue} />
          ))}
        </List>
      )}
    </Panel>
  );
}

function CueRow({ cue }: { readonly cue: Cue }) {
  const shell = useShell();
  // Matched by id, not by object, so a cue that was replaced by an edited copy still counts.
  const ready = useSelected(({ queue }) => selectedCue(queue).id === cue.id);
  // Needs playlist mode as well: in layer mode a cue may still be held as `liveCue` without its
  // row being marked live.
  const live = useSelected(({ program }) => program.liveTabMode === 'playlist' && program.liveCue.id === cue.id);
  const select = () => shell.run(selectCue, cue);
  const remove = withDeleteConfirmation(() => shell.run(removeCueFromPlaylist, cue.id), 'Delete');
  return (
    <ListRow
      code={cue.label}
      title={cue.title}
      detail={cue.reference}
      color={cue.accent}
      aria-current={ready || undefined}
      onAir={live && ready ? 'both' : live ? 'live' : ready ? 'ready' : undefined}
      onClick={select}
      actions={
        <>
          <Button tone="quiet" icon aria-label={`Select ${cue.title}`} title="Select" onClick={select}>
            <Icon of={MonitorCheck} />
          </Button>
          <Button tone="quiet" icon aria-label={`Delete ${cue.title}`} title="Delete" onClick={remove}>
            <Icon of={Trash2} />
          </Button>
        </>
      }
    />
  );
}
