import { remembered, steady } from '../../../shared/keep.ts';
import type { RemoteCommand } from '../../../shared/remote-command.ts';
import { currentMoment } from '../../shell/engine/moment.ts';
import type { Engines } from '../../shell/engines.ts';
import { doByTable, type RemoteArea, type ScopeTable } from '../../shell/model/remote-area.ts';
import { isTabShown } from '../../shell/model/tabs.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { liveView } from '../model/live-view.ts';
import { cueCommands } from '../operations/cue-commands.ts';
import { gameCommands } from '../operations/game-commands.ts';
import { layerCommands } from '../operations/layer-commands.ts';
import { remoteLibrary } from './remote-library.ts';

/** Preview and Program, with all that can be put into them. */
export function queuesScope(shell: Shell, services: Services, engines: Engines): RemoteArea {
  const library = engines.get(remoteLibrary);
  const revisionOf = remembered((..._: readonly unknown[]) => currentMoment().newId('remote-layers'));

  /** Another one with every change to the layer preview: a phone takes only what it has seen. */
  function remoteLayerRevision(): string {
    const { liveLayerDraftLayers, liveLayerDuration, liveBackgroundSelection, previewMasterEffects } =
      shell.state.program;
    return revisionOf(liveLayerDraftLayers, liveLayerDuration, liveBackgroundSelection, previewMasterEffects);
  }

  function executeRemoteQueueCommand(command: RemoteCommand): unknown {
    if (command.type in library.commands) return doByTable(library.commands, command);
    return shell.run((state, moment) => {
      const table = {
        ...cueCommands(state, moment),
        ...layerCommands(state, moment, remoteLayerRevision()),
        ...gameCommands(state, moment),
      } satisfies Omit<ScopeTable<'queues'>, keyof typeof library.commands>;
      return doByTable(table, command);
    });
  }

  return {
    view: steady(() => ({
      name: 'Live control',
      enabled: isTabShown(shell.state.workspace, 'live') || isTabShown(shell.state.workspace, 'library'),
      revision: remoteLayerRevision(),
      uploadsEnabled: services.bridge !== undefined,
      ...liveView(shell.state),
      ...library.view(),
    })),
    execute: executeRemoteQueueCommand,
  };
}
