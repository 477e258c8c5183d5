/*
 * Connects the mixer to the remote registry: a view built from the mixer's state, and a table that
 * turns `audio.` commands into shell operations. Both read `shell.state.mixer` when they are
 * called, so a command acts on the mixer as it is then, not on the list that the sender saw.
 * Commands that name a channel share one function that looks it up first; the master, the monitor
 * and clearing solos need no lookup.
 */
import { steady } from '../../../shared/keep.ts';
import type { AudioChannel } from '../../mixer/model/channel.ts';
import { channelRole } from '../../mixer/model/routing.ts';
import { clearSolos, updateAudioChannel, updateAudioMaster } from '../../mixer/operations/channels.ts';
import { catalogOf, doByTable, type RemoteArea, type ScopeTable, stillThere } from '../../shell/model/remote-area.ts';
import type { Shell } from '../../shell/shell.ts';

/** The mixer's channels and its master, while it runs. */
export function audioScope(shell: Shell): RemoteArea {
  // The id may come from an older list, so it is checked against the present channels before the
  // update runs.
  function changeChannel(id: string, fields: Partial<AudioChannel>): void {
    shell.run(
      updateAudioChannel,
      stillThere(shell.state.mixer.channels, id, 'Channel is no longer available').id,
      fields,
    );
  }

  const commands: ScopeTable<'audio'> = {
    'audio.fader': ({ id, value }) => changeChannel(id, { fader: value }),
    'audio.mute': ({ id, value }) => changeChannel(id, { mute: value }),
    'audio.pan': ({ id, value }) => changeChannel(id, { pan: value }),
    'audio.solo': ({ id, value }) => changeChannel(id, { solo: value }),
    'audio.solo.clear': () => shell.run(clearSolos),
    'audio.master': ({ value }) => shell.run(updateAudioMaster, { fader: value }),
    'audio.master.mute': ({ value }) => shell.run(updateAudioMaster, { mute: value }),
    'audio.monitor': ({ value }) => shell.run(updateAudioMaster, { monitorVolume: value }),
  };
  const executeRemoteAudioCommand: RemoteArea['execute'] = (command) => doByTable(commands, command);

  return {
    view: steady(() => {
      // `running` only sets `enabled`: the channels are listed even while the mixer stands still.
      const { running, master, channels, routing } = shell.state.mixer;
      return {
        name: 'Audio mixer',
        enabled: running,
        master: master.fader,
        monitor: master.monitorVolume,
        muted: master.mute,
        items: catalogOf(channels, ({ id, name, fader, mute, pan, solo }) => ({
          id,
          name,
          value: fader,
          muted: mute,
          pan,
          solo,
          kind: channelRole(routing, id),
        })),
      };
    }),
    execute: executeRemoteAudioCommand,
  };
}
