/*
 * Builds the right-click menus for cues and for three sorts of layer rows. Each method turns the
 * clicked row into a list of labelled actions and hands it to one shared opener, with a title and
 * a detail line. Most actions bind an operation to its arguments when the menu opens, and the
 * shell runs it on selection. Where a choice needs several steps or a question first, a closure
 * does the work and reads the shell's state at the moment of the choice.
 */
import { selectCompositeLayer } from '../../compositor/operations/layers.ts';
import { runAfterDeleteConfirmation } from '../../kit/index.ts';
import { openCueInBuilder } from '../../library/operations/song-builder.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { layerKindLabel } from '../../program/model/layer-kinds.ts';
import { updateLayerIn } from '../../program/operations/edited-layer.ts';
import { quickEditPreviewLayer, removeLiveLayer, updateLiveLayer } from '../../program/operations/live-layers.ts';
import { takeCue } from '../../program/operations/take.ts';
import { publishContent } from '../../project/operations/publish.ts';
import { publishEntry } from '../../project/views/publish-entry.ts';
import { type Cue, cueCategoryLabel } from '../../queue/model/cue.ts';
import type { LayerStackEntry } from '../../queue/model/layer-stack.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { removeCueFromPlaylist } from '../../queue/operations/cues.ts';
import { patchLayerStackEntry, soloLayerStackEntry } from '../../queue/operations/layer-stack.ts';
import { openQuickEdit } from '../../queue/operations/quick-edit.ts';
import { setSelectedCueId } from '../../queue/operations/select-cue.ts';
import type { RightClick } from '../../shell/engine/context-menus.ts';
import { elementOf } from '../../shell/engine/controls.ts';
import { LOCAL_ADMIN_ID } from '../../shell/model/account.ts';
import type { MenuAction } from '../../shell/model/context-menu.ts';
import type { Operation } from '../../shell/operation.ts';
import { useContextMenu } from '../../shell/views/use-context-menu.ts';
import { useAskForCaret } from '../../shell/views/use-keyboard.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { cueDeletion } from '../model/cue-deletion.ts';
import { deleteCueLayer, duplicateCueLayer, quickEditCueLayer } from '../operations/cue-layers.ts';
import { CUE_WORDS } from './quick-edit/cue-form.tsx';

/**
 * The callers pair this label with `{ enabled: !enabled }` from the same value. A layer with
 * `enabled: true` offers "Hide layer" and sends `false`; if it is hidden elsewhere while the menu
 * is open, the choice still hides it rather than flipping it back.
 */
const hideOrShow = (enabled: boolean): string => (enabled ? 'Hide layer' : 'Show layer');
const layerDetail = ({ kind, motion }: CompositeLayer): string => `${layerKindLabel(kind)} / ${motion}`;

/** The right-click menus of the rows of this workspace. */
export function useLiveMenus() {
  const shell = useShell();
  const open = useContextMenu();
  const askForCaret = useAskForCaret(CUE_WORDS);
  const { account } = shell;
  // `A` ties the arguments to the operation's own parameter list, so a menu entry with arguments
  // that don't fit fails to compile.
  const entry = <A extends readonly unknown[]>(label: string, operation: Operation<A>, ...args: A): MenuAction => ({
    label,
    onSelect: () => void shell.run(operation, ...args),
  });

  return {
    openCueMenu(event: RightClick, cue: Cue): void {
      const { id, title, type, reference } = cue;
      // `openQuickEdit` is told only `{ type: 'cue' }`, not which cue, so the clicked cue has to
      // be selected before it runs. The caret is asked for last, as `CUE_WORDS` belongs to the
      // form that quick edit shows.
      const quickEdit = () => {
        if (selectedCue(shell.state.queue).id !== id) shell.run(setSelectedCueId, id);
        shell.run(openQuickEdit, { type: 'cue' });
        askForCaret();
      };
      // The cue is removed only inside the callback, after the confirmation. The document comes
      // from the clicked element rather than the global `document`, so a row in another window
      // passes that window's document.
      const remove = () =>
        void runAfterDeleteConfirmation(
          () => shell.run(removeCueFromPlaylist, id),
          cueDeletion(shell.state, cue),
          elementOf(event.target)?.ownerDocument,
        );
      // `asksItself` goes with `remove`, which brings its own confirmation. The layer deletions in
      // the other menus carry `danger` alone.
      const actions = [
        entry('Select cue', setSelectedCueId, id),
        entry('Take live', takeCue, cue),
        { label: 'Quick edit', onSelect: quickEdit },
        ...(type === 'song' ? [entry('Edit song in builder', openCueInBuilder, cue)] : []),
        { label: 'Delete cue', onSelect: remove, danger: true, asksItself: true },
      ];
      open(event, title, actions, `${cueCategoryLabel(type)} / ${reference}`);
    },

    openCompositionLayerMenu(event: RightClick, cueId: string, layer: CompositeLayer): void {
      // Selecting and quick editing pass the layer's id alone; hiding, duplicating and deleting
      // also name the cue that holds the layer.
      const { id, name, kind, enabled } = layer;
      // Carries the layer as it was when the menu opened. The publish entry that uses it is added
      // only for the local admin account; for others the spread adds nothing.
      const publication = { kind: 'element', title: name, detail: layerKindLabel(kind), layer } as const;
      const actions = [
        entry('Select layer', selectCompositeLayer, id),
        entry('Quick edit layer', quickEditCueLayer, id),
        entry(hideOrShow(enabled), updateLayerIn, { in: 'cue', cueId }, id, { enabled: !enabled }),
        entry('Duplicate layer', duplicateCueLayer, cueId, layer),
        ...(account.id === LOCAL_ADMIN_ID
          ? [publishEntry(shell.state.project, () => shell.run(publishContent, account, publication))]
          : []),
        { ...entry('Delete layer', deleteCueLayer, cueId, layer), danger: true },
      ];
      open(event, name, actions, layerDetail(layer));
    },

    openDraftLayerMenu(event: RightClick, layer: CompositeLayer): void {
      const { id, name, enabled } = layer;
      const actions = [
        entry('Quick edit layer', quickEditPreviewLayer, id),
        entry(hideOrShow(enabled), updateLiveLayer, id, { enabled: !enabled }),
        { ...entry('Delete layer', removeLiveLayer, id), danger: true },
      ];
      open(event, name, actions, layerDetail(layer));
    },

    // An entry of the layer stack is addressed by its id alone. Its detail line shows the raw
    // `kind` and `blend`, unlike the composite layers, whose kind goes through `layerKindLabel`.
    openLiveLayerMenu(event: RightClick, { id, name, kind, blend, enabled }: LayerStackEntry): void {
      const actions = [
        entry('Quick edit layer', openQuickEdit, { type: 'live-layer', layerId: id }),
        entry(hideOrShow(enabled), patchLayerStackEntry, id, { enabled: !enabled }),
        entry('Solo this layer', soloLayerStackEntry, id),
      ];
      open(event, name, actions, `${kind} / ${blend}`);
    },
  };
}
