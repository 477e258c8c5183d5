import { copyOf } from '../../compositor/model/clip.ts';
import { appendCompositeLayer } from '../../compositor/operations/add-layers.ts';
import { deleteCompositeLayer, selectCompositeLayer } from '../../compositor/operations/layers.ts';
import { runAfterDeleteConfirmation } from '../../kit/index.ts';
import { openSongInBuilder } from '../../library/operations/song-builder.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { layerKindLabel } from '../../program/model/layer-kinds.ts';
import { updateCompositeLayer } from '../../program/operations/composition.ts';
import { quickEditPreviewLayer, removeLiveLayer, updateLiveLayer } from '../../program/operations/live-layers.ts';
import { takeCue } from '../../program/operations/take.ts';
import { publishContent } from '../../project/operations/publish.ts';
import { type Cue, cueCategoryLabel } from '../../queue/model/cue.ts';
import type { LayerStackEntry } from '../../queue/model/layer-stack.ts';
import { removeCueFromPlaylist } from '../../queue/operations/cues.ts';
import { patchLayerStackEntry, soloLayerStackEntry } from '../../queue/operations/layer-stack.ts';
import { openQuickEdit } from '../../queue/operations/quick-edit.ts';
import { setSelectedCueId } from '../../queue/operations/select-cue.ts';
import type { RightClick } from '../../shell/engine/context-menus.ts';
import { elementOf } from '../../shell/engine/controls.ts';
import { currentMoment } from '../../shell/engine/moment.ts';
import { LOCAL_ADMIN_ID } from '../../shell/model/account.ts';
import type { MenuAction } from '../../shell/model/context-menu.ts';
import type { Operation } from '../../shell/operation.ts';
import { useContextMenu } from '../../shell/views/use-context-menu.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { cueDeletion } from '../model/cue-deletion.ts';

const hideOrShow = (enabled: boolean): string => (enabled ? 'Hide layer' : 'Show layer');
const layerDetail = ({ kind, motion }: CompositeLayer): string => `${layerKindLabel(kind)} / ${motion}`;

/** The right-click menus of the rows of this workspace. */
export function useLiveMenus() {
  const shell = useShell();
  const open = useContextMenu();
  const { account } = shell;
  const entry = <A extends readonly unknown[]>(label: string, operation: Operation<A>, ...args: A): MenuAction => ({
    label,
    onSelect: () => void shell.run(operation, ...args),
  });

  return {
    openCueMenu(event: RightClick, cue: Cue): void {
      const { id, title, type, reference, content } = cue;
      const quickEdit = () => {
        shell.run(setSelectedCueId, id);
        shell.run(openQuickEdit, { type: 'cue' });
      };
      const remove = () =>
        void runAfterDeleteConfirmation(
          () => shell.run(removeCueFromPlaylist, id),
          cueDeletion(shell.state, cue),
          elementOf(event.target)?.ownerDocument,
        );
      const song = { id, name: title, detail: reference, content, type };
      const actions = [
        entry('Select cue', setSelectedCueId, id),
        entry('Take live', takeCue, cue),
        { label: 'Quick edit', onSelect: quickEdit },
        ...(type === 'song' ? [entry('Edit song in builder', openSongInBuilder, song)] : []),
        { label: 'Delete cue', onSelect: remove, danger: true, asksItself: true },
      ];
      open(event, title, actions, `${cueCategoryLabel(type)} / ${reference}`);
    },

    /** A cue's layers carry the ids of the compositor's: hiding, duplicating and deleting act on those. */
    openCompositionLayerMenu(event: RightClick, layer: CompositeLayer): void {
      const { id, name, kind, enabled } = layer;
      const copy = { ...copyOf(layer, currentMoment().newId('layer-copy')), name: `${name} Copy` };
      const disabled = !shell.state.compositor.layers.some((one) => one.id === id);
      const publication = { kind: 'element', title: name, detail: layerKindLabel(kind), layer } as const;
      const actions = [
        entry('Select layer', selectCompositeLayer, id),
        entry('Quick edit layer', quickEditPreviewLayer, id),
        { ...entry(hideOrShow(enabled), updateCompositeLayer, id, { enabled: !enabled }), disabled },
        entry('Duplicate layer', appendCompositeLayer, account, copy, `${name} duplicated`),
        ...(account.id === LOCAL_ADMIN_ID ? [entry('Publish for everyone', publishContent, account, publication)] : []),
        { ...entry('Delete layer', deleteCompositeLayer, id), danger: true, disabled },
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
