import { useCallback } from 'react';
import { Row } from '../../kit/index.ts';
import { updateCompositeLayer } from '../../program/operations/composition.ts';
import { CompositeCanvas } from '../../program/stage/composite-canvas.tsx';
import { MonitorDock } from '../../program/views/monitor-dock.tsx';
import { workspaceUndo } from '../../shell/engine/workspace-undo.ts';
import { areMonitorsPinned } from '../../shell/model/panels.ts';
import { toggleFloatingPanels } from '../../shell/operations/panels.ts';
import { pinMonitors } from '../../shell/operations/workspace.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { PanelWindowControls } from '../../shell/views/window-panel.tsx';
import type { State } from '../../state.ts';
import { layerOf, playheadAt, selectedLayer } from '../model/timeline.ts';
import { selectCompositeLayer } from '../operations/layers.ts';
import { recordMediaDuration } from '../operations/timeline.ts';
import css from './compositor.module.css';
import { PreviewTools, previewPanel } from './preview-tools.tsx';
import { Transport } from './transport.tsx';

/** The picture that is being built, and what plays it. */
export default function CompositionDock() {
  const shell = useShell();
  const pinned = useSelected((state) => areMonitorsPinned(state.workspace));
  const pin = (next: boolean): void => {
    if (next && shell.state.workspace.floatingPanels) shell.run(toggleFloatingPanels);
    shell.run(pinMonitors, next);
  };
  return (
    <MonitorDock
      label={previewPanel.label}
      storageKey="corvellan-compositor-dock-size-v1"
      minimumHeight={320}
      pinned={pinned}
      onPinChange={pin}
      tools={pinned ? <Heading /> : <Row grow />}
    >
      <div className={css.stage}>
        <EditingStage />
      </div>
      <Transport />
    </MonitorDock>
  );
}

function Heading() {
  return (
    <>
      <span className={css.composition}>{useSelected((state) => state.compositor.name)}</span>
      <PreviewTools />
      <PanelWindowControls {...previewPanel} minimized={false} />
    </>
  );
}

function EditingStage() {
  const shell = useShell();
  const histories = useEngine(workspaceUndo);
  const onMediaMetadata = useCallback(
    (id: string, seconds: number) => {
      const sourceIn = ({ compositor }: State) => layerOf(compositor, id)?.importedSource;
      const loaded = sourceIn(shell.state);
      // In an earlier step the layer may have had another video.
      histories.amend((state, moment) =>
        sourceIn(state) === loaded ? recordMediaDuration(state, moment, id, seconds) : {},
      );
    },
    [shell, histories],
  );
  // At its end a composition that doesn't loop is still marked as playing, but its clock rests, and so its picture.
  const origin = useSelected((state) => state.compositor.origin);
  return (
    <CompositeCanvas
      layers={useSelected((state) => state.compositor.layers)}
      currentTime={useSelected(({ compositor }) => playheadAt(compositor, compositor.origin ?? 0))}
      playing={origin !== null}
      loop={useSelected((state) => state.compositor.looping)}
      startedAt={origin ?? 0}
      selectedLayerId={useSelected((state) => selectedLayer(state.compositor).id)}
      activeDeviceId={useSelected((state) => state.compositor.activeDeviceId)}
      onSelectLayer={(id) => shell.run(selectCompositeLayer, id)}
      onTransformLayer={(id, patch) => shell.run(updateCompositeLayer, id, patch)}
      onMediaMetadata={onMediaMetadata}
    />
  );
}
