/*
 * Puts two quiet buttons over the picture: one docks or floats the panels, the other opens a
 * floating console through the shell. Whether panels float is read from the workspace state, so
 * the button's pressed look and title follow each toggle.
 */
import { Button } from '../../kit/index.ts';
import { openFloatingConsole } from '../../shell/engine/floating-console.ts';
import { toggleFloatingPanels } from '../../shell/operations/panels.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';

export const previewPanel = { id: 'compositor-preview', label: 'Composition Preview' } as const;

/** They stand above the picture, wherever that is. */
export function PreviewTools() {
  const shell = useShell();
  const floating = useSelected((state) => state.workspace.floatingPanels);
  const float = (): void => {
    shell.run(toggleFloatingPanels);
    // floating is still the value of the last drawing, from before the toggle: true here means the
    // panels have just been docked.
    shell.say(floating ? 'Panels docked' : 'Panels floated; drag any title bar to move it');
  };
  return (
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
  );
}
