import type { CompositeLayer } from '../../../program/model/layer.ts';
import { isScreenCapture } from '../../../program/model/new-layer.ts';
import type { RightClick } from '../../../shell/engine/context-menus.ts';
import type { MenuAction } from '../../../shell/model/context-menu.ts';
import type { Operation } from '../../../shell/operation.ts';
import type { Shell } from '../../../shell/shell.ts';
import type { useContextMenu } from '../../../shell/views/use-context-menu.ts';
import { clipSpan } from '../../model/clip.ts';
import {
  deleteCompositeLayer,
  quickEditLayer,
  selectCompositeLayer,
  stepCompositeLayerOrder,
  toggleCompositeLayer,
} from '../../operations/layers.ts';
import {
  duplicateLayerOnTimeline,
  moveLayerToPlayhead,
  splitLayerAtPlayhead,
  trimLayerToPlayhead,
} from '../../operations/timeline.ts';

export function openTimelineLayerMenu(
  shell: Shell,
  openMenu: ReturnType<typeof useContextMenu>,
  click: RightClick,
  layer: CompositeLayer,
): void {
  const entry = <A extends readonly unknown[]>(
    label: string,
    operation: Operation<[id: string, ...A]>,
    ...rest: A
  ): MenuAction => ({ label, onSelect: () => shell.run(operation, layer.id, ...rest) });
  shell.run(selectCompositeLayer, layer.id);
  const entries = [
    entry(isScreenCapture(layer) ? 'Edit screen capture' : 'Quick edit layer', quickEditLayer),
    entry('Split at playhead', splitLayerAtPlayhead),
    entry('Duplicate layer', duplicateLayerOnTimeline),
    entry('Move start to playhead', moveLayerToPlayhead),
    entry('Trim start to playhead', trimLayerToPlayhead, 'start'),
    entry('Trim end to playhead', trimLayerToPlayhead, 'end'),
    entry(layer.enabled ? 'Hide layer' : 'Show layer', toggleCompositeLayer),
    entry('Move layer up', stepCompositeLayerOrder, -1),
    entry('Move layer down', stepCompositeLayerOrder, 1),
    { ...entry('Delete layer', deleteCompositeLayer), danger: true },
  ];
  openMenu(click, layer.name, entries, clipSpan(layer));
}
