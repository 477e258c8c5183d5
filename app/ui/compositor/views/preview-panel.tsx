import { Button } from '../../kit/index.ts';
import { openFloatingConsole } from '../../shell/engine/floating-console.ts';
import { areMonitorsPinned } from '../../shell/model/panels.ts';
import { toggleFloatingPanels } from '../../shell/operations/panels.ts';
import { useSelected, useShell } from '../../shell/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import CompositionDock from './composition-dock.tsx';

/** Only a heading while the picture is pinned beside the top bar. */
export function PreviewPanel() {
  const shell = useShell();
  const name = useSelected((state) => state.compositor.name);
  const floating = useSelected((state) => state.workspace.floatingPanels);
  const pinned = useSelected((state) => areMonitorsPinned(state.workspace));
  const float = (): void => {
    shell.run(toggleFloatingPanels);
    shell.say(floating ? 'Panels docked' : 'Panels floated; drag any title bar to move it');
  };
  return (
    <WindowPanel
      id="compositor-preview"
      label="Composition Preview"
      overline="Compositor"
      title={name}
      data-heading-only={pinned || undefined}
      tools={
        <>
          <Button
            tone="quiet"
            pressed={floating}
            title={floating ? 'Dock compositor panels' : 'Float compositor panels; drag title bars to move them'}
            onClick={float}
          >
            Float
          </Button>
          <Button tone="quiet" onClick={() => openFloatingConsole(shell)}>
            Pop Out
          </Button>
        </>
      }
    >
      {!pinned && <CompositionDock />}
    </WindowPanel>
  );
}
