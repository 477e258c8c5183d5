import { areMonitorsPinned } from '../../shell/model/panels.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import CompositionDock from './composition-dock.tsx';
import { PreviewTools, previewPanel } from './preview-tools.tsx';
import { startPlaces } from './start-places.ts';

/** While the picture is pinned beside the top bar, its heading is up there too, and the timeline has the room. */
export function PreviewPanel() {
  const name = useSelected((state) => state.compositor.name);
  const pinned = useSelected((state) => areMonitorsPinned(state.workspace));
  const minimized = useSelected((state) => state.workspace.minimizedWindows.includes(previewPanel.id));
  if (pinned && !minimized) return null;
  return (
    <WindowPanel
      {...previewPanel}
      floatsAt={startPlaces.preview}
      overline="Compositor"
      title={name}
      tools={<PreviewTools />}
    >
      {!pinned && <CompositionDock />}
    </WindowPanel>
  );
}
