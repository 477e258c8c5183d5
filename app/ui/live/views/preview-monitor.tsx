import type { MouseEvent } from 'react';
import { outputWindows } from '../../outputs/engine/output-windows.ts';
import { previewState } from '../../program/model/derived.ts';
import { placeInSight, updateLayerIn } from '../../program/operations/edited-layer.ts';
import { quickEditPreviewLayer } from '../../program/operations/live-layers.ts';
import { isPreviewTaken } from '../../program/operations/take.ts';
import { OutputPreview } from '../../program/views/output-preview.tsx';
import { useContextMenu } from '../../shell/views/use-context-menu.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';

/** What the next TAKE puts on Program. Its layers can be taken hold of; its menu sends it to one output alone. */
export function PreviewMonitor() {
  const shell = useShell();
  const windows = useEngine(outputWindows);
  const openContextMenu = useContextMenu();
  const program = useSelected(previewState);
  const hidden = useSelected(
    (state) => (state.program.blackout || state.program.graphicsCleared) && isPreviewTaken(state),
  );
  const selectedLayerId = useSelected((state) => state.compositor.selectedLayerId);

  const openSendPreviewMenu = (event: MouseEvent) =>
    openContextMenu(
      event,
      'Send preview to output',
      shell.state.outputs.channels.map((channel) => ({
        label: channel.label,
        onSelect: () => void windows.sendPreview(channel),
      })),
      'Choose a monitor-specific output for this preview cue.',
    );

  return (
    <OutputPreview
      title="Preview"
      program={program}
      hidden={hidden}
      editing={{
        selectedLayerId,
        onSelectLayer: (id) => shell.run(quickEditPreviewLayer, id),
        onTransformLayer: (id, patch) => shell.run(updateLayerIn, placeInSight(shell.state), id, patch),
      }}
      onContextMenu={openSendPreviewMenu}
    />
  );
}
