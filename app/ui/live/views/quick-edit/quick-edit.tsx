import { type KeyboardEvent, type RefObject, useEffect, useRef } from 'react';
import { startPlaces } from '../../../compositor/views/start-places.ts';
import { Badge, EmptyState } from '../../../kit/index.ts';
import { editedLayer } from '../../../program/operations/edited-layer.ts';
import { selectedCue } from '../../../queue/model/playlists.ts';
import type { QuickEditTarget } from '../../../queue/model/queue-state.ts';
import { hidePanel } from '../../../shell/operations/panels.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { WindowPanel } from '../../../shell/views/window-panel.tsx';
import { CueForm } from './cue-form.tsx';
import { LayerForm } from './layer-form.tsx';
import { StackEntryForm } from './stack-entry-form.tsx';

const badges: Readonly<Record<QuickEditTarget['type'], string>> = {
  cue: 'Cue',
  'composition-layer': 'Composition Layer',
  'live-layer': 'Live Layer',
};

/** Edits what is being prepared, without leaving Live. `timelineOnly`: it shows for the compositor's layers alone. */
export function QuickEdit({ timelineOnly = false }: { readonly timelineOnly?: boolean }) {
  const shell = useShell();
  const target = useSelected(({ queue }) => queue.quickEditTarget);
  const cue = useSelected(({ queue }) => (target.type === 'cue' ? selectedCue(queue) : undefined));
  const layer = useSelected((state) =>
    target.type === 'composition-layer' ? editedLayer(state, target.layerId) : undefined,
  );
  const entry = useSelected(({ queue }) =>
    target.type === 'live-layer' ? queue.layerStack.find(({ id }) => id === target.layerId) : undefined,
  );
  const words = useCaretInWords(cue?.id);
  if (timelineOnly && !(target.type === 'composition-layer' && target.timeline)) return null;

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
      tools={<Badge>{badges[target.type]}</Badge>}
      onKeyDown={leave}
    >
      {cue && <CueForm cue={cue} words={words} />}
      {layer && <LayerForm key={layer.id} layer={layer} />}
      {entry && <StackEntryForm entry={entry} />}
      {!(cue ?? layer ?? entry) && (
        <EmptyState title="This layer is not here any more">Double-click a cue or a layer to edit it.</EmptyState>
      )}
    </WindowPanel>
  );
}

/**
 * Who opens a cue wants to write on it. Who comes back to Live, or finds the panel open at a start, wants to run the
 * service: the next Enter or B must not land in the lyrics.
 */
function useCaretInWords(cueId: string | undefined): RefObject<HTMLTextAreaElement | null> {
  const words = useRef<HTMLTextAreaElement>(null);
  const edited = useSelected(({ workspace }) => !workspace.hiddenWindows.includes('live-text') && cueId);
  const before = useRef(edited);
  useEffect(() => {
    if (edited === before.current) return;
    before.current = edited;
    const field = words.current;
    field?.focus();
    field?.setSelectionRange(field.value.length, field.value.length);
  }, [edited]);
  return words;
}
