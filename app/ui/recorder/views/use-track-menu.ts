import { trackMenus } from '../../mixer/engine/track-menus.ts';
import { channelOf } from '../../mixer/model/mixer-state.ts';
import { updateAudioMaster } from '../../mixer/operations/channels.ts';
import type { RightClick } from '../../shell/engine/context-menus.ts';
import { elementOf } from '../../shell/engine/controls.ts';
import type { ControlMenu } from '../../shell/model/context-menu.ts';
import type { Shell } from '../../shell/shell.ts';
import { useContextMenu } from '../../shell/views/use-context-menu.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useShell } from '../../shell/views/use-shell.ts';

function masterMenu(shell: Shell): ControlMenu {
  const { mute } = shell.state.mixer.master;
  return {
    label: 'Master Mix',
    actions: [
      { label: mute ? 'Unmute Master' : 'Mute Master', onSelect: () => shell.run(updateAudioMaster, { mute: !mute }) },
      { label: 'Reset Master fader to 0 dB', onSelect: () => shell.run(updateAudioMaster, { fader: 1 }) },
    ],
  };
}

/** Opens the mixer's menu of a track, or of `master`. Without a track: that of the empty desk. */
export function useTrackMenu(): (click: RightClick, id?: string) => void {
  const shell = useShell();
  const menus = useEngine(trackMenus);
  const open = useContextMenu();
  return (click, id = '') => {
    const channel = channelOf(shell.state.mixer, id);
    const place = elementOf(click.target) ?? document.body;
    const other = () => (id === 'master' ? masterMenu(shell) : menus.mixerSpaceMenu());
    const { label, actions, detail } = channel ? menus.mixerStripMenu(channel, place) : other();
    open(click, label, actions, detail);
  };
}
