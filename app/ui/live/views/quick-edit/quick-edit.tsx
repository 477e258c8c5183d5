import type { KeyboardEvent } from 'react';
import { steady } from '../../../../shared/keep.ts';
import { startPlaces } from '../../../compositor/views/start-places.ts';
import { Badge, EmptyState } from '../../../kit/index.ts';
import { type LayerPlace, layerIn, placeInSight } from '../../../program/operations/edited-layer.ts';
import { EditedPlace } from '../../../program/views/layer-place.ts';
import { activeCues, selectedCue } from '../../../queue/model/playlists.ts';
import { hidePanel } from '../../../shell/operations/panels.ts';
import { useWhileWriting } from '../../../shell/views/use-keyboard.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { WindowPanel } from '../../../shell/views/window-panel.tsx';
import type { State } from '../../../state.ts';
import { CueForm } from './cue-form.tsx';
import { LayerForm } from './layer-form.tsx';
import { StackEntryForm } from './stack-entry-form.tsx';

/** The cue in Preview, and where a layer that is edited stands. */
const preparedNow = steady((state: State): { readonly cueId: string; readonly place: LayerPlace } => {
  const { quickEditTarget: target } = state.queue;
  const cueId = selectedCue(state.queue).id;
  const isOfCue = target.type === 'composition-layer' && target.ofCue;
  return { cueId, place: isOfCue ? { in: 'cue', cueId } : placeInSight(state) };
});

/** Edits what is being prepared, without leaving Live. `timelineOnly`: it shows for the compositor's layers alone. */
export function QuickEdit({ timelineOnly = false }: { readonly timelineOnly?: boolean }) {
  const shell = useShell();
  const target = useSelected(({ queue }) => queue.quickEditTarget);
  const { cueId, place } = useWhileWriting('live-text', useSelected(preparedNow));
  const layer = useSelected((state) =>
    target.type === 'composition-layer' ? layerIn(state, place, target.layerId) : undefined,
  );
  const entry = useSelected(({ queue }) =>
    target.type === 'live-layer' ? queue.layerStack.find(({ id }) => id === target.layerId) : undefined,
  );
  const isOfTimeline = target.type === 'composition-layer' && target.timeline;
  // Who comes to Live from a layer of the Compositor finds the cue, unless it has that layer too.
  const showsCue = target.type === 'cue' || (isOfTimeline && !layer && place.in !== 'compositor');
  const cue = useSelected(({ queue }) =>
    showsCue ? [...activeCues(queue), selectedCue(queue)].find(({ id }) => id === cueId) : undefined,
  );
  if (timelineOnly && !isOfTimeline) return null;

  // In a field the keys are the field's. Escape gives them back to the service.
  const leave = ({ key }: KeyboardEvent) => key === 'Escape' && shell.run(hidePanel, 'live-text');
  return (
    <WindowPanel
      id="live-text"
      label="Quick Edit"
      floatsAt={startPlaces.quickEdit}
      aria-label="Quick Edit"
      overline="Quick Edit"
      title={cue?.title ?? (layer ?? entry)?.name ?? 'Layer'}
      tools={<Badge>{cue ? 'Cue' : entry ? 'Live Layer' : 'Composition Layer'}</Badge>}
      onKeyDown={leave}
    >
      {cue && <CueForm cue={cue} />}
      {layer && (
        <EditedPlace value={place}>
          <LayerForm key={layer.id} layer={layer} />
        </EditedPlace>
      )}
      {entry && <StackEntryForm entry={entry} />}
      {!(cue ?? layer ?? entry) && (
        <EmptyState title="This layer is not here any more">Double-click a cue or a layer to edit it.</EmptyState>
      )}
    </WindowPanel>
  );
}
