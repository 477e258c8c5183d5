/*
 * Frames the source of Preview in one window panel, with the cue list or the layer stack as its
 * body. `ModeButton` writes the mode; `LiveSource` reads it back and swaps title, count and body
 * together. The rehearsal slot and the playlist drawer appear with the cue list alone.
 */
import { Button, Row } from '../../../kit/index.ts';
import type { LiveMode } from '../../../program/model/program-state.ts';
import { setLiveMode } from '../../../program/operations/live-layers.ts';
import { activeCues, activePlaylist } from '../../../queue/model/playlists.ts';
import { Slot } from '../../../shell/views/slot.tsx';
import { useWhileWriting } from '../../../shell/views/use-keyboard.ts';
import { useRun, useSelected } from '../../../shell/views/use-shell.ts';
import { WindowPanel } from '../../../shell/views/window-panel.tsx';
import css from '../parts.module.css';
import { LayerMode } from './layer-mode.tsx';
import { PlaylistDrawer } from './playlist-drawer.tsx';
import { Rundown } from './rundown.tsx';

/** Where Preview comes from: a running order of cues, or a stack of layers. */
export function LiveSource() {
  const isLayered = useSelected(({ program }) => program.liveTabMode === 'layer');
  // Title, count and body follow this value rather than `isLayered`, so they agree with each other
  // even if the hook hands back something other than the stored mode.
  const layered = useWhileWriting('live-playlist', isLayered);
  // Read in both modes, since a hook can't be called conditionally; layer mode simply does not
  // show it.
  const playlist = useSelected(({ queue }) => activePlaylist(queue)?.name ?? 'Playlist');
  // Counts what the body lists: three draft layers give '3 layers', twelve cues '12 cues'.
  const count = useSelected(({ program, queue }) =>
    layered ? `${program.liveLayerDraftLayers.length} layers` : `${activeCues(queue).length} cues`,
  );
  return (
    <WindowPanel
      id="live-playlist"
      label="Live Source"
      aria-label="Service rundown"
      overline="Live Source"
      title={layered ? 'Layer Mode' : playlist}
      tools={<span className={css.count}>{count}</span>}
    >
      {layered ? <LayerMode /> : <Rundown />}
      <ModeSwitch />
      {!layered && (
        <div className={css.feet}>
          <Slot name="live-rehearsal" />
          <PlaylistDrawer />
        </div>
      )}
    </WindowPanel>
  );
}

/** Below the list: a hand that misses the first cue must not replace what is on air. */
function ModeSwitch() {
  return (
    <div className={css.modes}>
      <Row gap={0}>
        <ModeButton mode="playlist" label="Playlist" hint="Preview and Program show cues" />
        <ModeButton mode="layer" label="Layer" hint="Preview and Program show the layer stacks, at once" />
      </Row>
      <p className={css.hint}>Switching replaces what is on air at once.</p>
    </div>
  );
}

type ModeButtonProps = { readonly mode: LiveMode; readonly label: string; readonly hint: string };

function ModeButton({ mode, label, hint }: ModeButtonProps) {
  // Asks the state itself, so the pressed button tells the stored mode, whatever `layered` says in
  // the panel.
  const current = useSelected(({ program }) => program.liveTabMode === mode);
  return (
    <Button pressed={current} title={hint} onClick={useRun(setLiveMode, mode)}>
      {label}
    </Button>
  );
}
